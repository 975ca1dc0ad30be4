package standin.tools;

import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.Paths;
import java.util.Map;

/** Program of the stand-in installer for small tasks: extracts files from the installer, and creates the mappings. */
public final class Console {
  public static void main(String[] arguments) throws Exception {
    String task = Archive.find(arguments, "--task");
    Step.begin(task);
    if (task.equals("EXTRACT_FILES")) {
      byte[] content = Archive.read(Archive.find(arguments, "--archive")).get(Archive.find(arguments, "--from"));
      write(Archive.find(arguments, "--to"), content);
    } else if (task.equals("BUNDLER_EXTRACT")) {
      String folder = "META-INF/libraries/";
      for (Map.Entry<String, byte[]> each : Archive.read(Archive.find(arguments, "--input")).entrySet()) {
        if (each.getKey().startsWith(folder)) write(Archive.find(arguments, "--output") + each.getKey().substring(folder.length()), each.getValue());
      }
    } else {
      write(Archive.find(arguments, "--output"), "names of the game".getBytes("UTF-8"));
    }
  }

  private static void write(String file, byte[] content) throws Exception {
    Path path = Paths.get(file);
    Files.createDirectories(path.getParent());
    Files.write(path, content);
  }
}
