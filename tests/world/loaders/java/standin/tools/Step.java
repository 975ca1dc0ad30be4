package standin.tools;

import java.io.File;
import java.nio.file.Files;
import java.nio.file.Paths;
import java.nio.file.StandardOpenOption;

/**
 * Lets tests control the steps of a stand-in installer through files in the folder `STANDIN_STEPS`. A step waits while the file
 * "hold-STEP" exists, fails if "fail-STEP" exists, and exits early without an error if "skip-STEP" exists.
 */
public final class Step {
  public static void begin(String name) throws Exception {
    String folder = System.getenv("STANDIN_STEPS");
    if (folder == null) return;
    Files.write(Paths.get(folder, "steps.txt"), (name + "\n").getBytes("UTF-8"), StandardOpenOption.CREATE, StandardOpenOption.APPEND);
    while (new File(folder, "hold-" + name).exists()) Thread.sleep(20);
    if (new File(folder, "fail-" + name).exists()) throw new IllegalStateException("The step " + name + " is out of order");
    if (new File(folder, "skip-" + name).exists()) System.exit(0);
  }
}
