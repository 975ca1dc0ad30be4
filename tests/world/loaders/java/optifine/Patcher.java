package optifine;

import java.io.File;
import java.nio.file.Files;
import java.nio.file.Paths;
import standin.tools.Step;

/** Stand-in for the program that creates OptiFine's library. It only checks the game's jar and copies OptiFine's own. */
public final class Patcher {
  public static void main(String[] arguments) throws Exception {
    Step.begin("optifine");
    new java.util.zip.ZipFile(new File(arguments[0])).close();
    Files.copy(Paths.get(arguments[1]), Paths.get(arguments[2]));
  }
}
