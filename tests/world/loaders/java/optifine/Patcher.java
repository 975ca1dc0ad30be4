package optifine;

import java.io.File;
import java.nio.file.Files;
import java.nio.file.Paths;
import standin.tools.Step;

/** Creates OptiFine's library from the game's jar and OptiFine's own. This stand-in only checks the first and copies the second. */
public final class Patcher {
  public static void main(String[] arguments) throws Exception {
    Step.begin("optifine");
    new java.util.zip.ZipFile(new File(arguments[0])).close();
    Files.copy(Paths.get(arguments[1]), Paths.get(arguments[2]));
  }
}
