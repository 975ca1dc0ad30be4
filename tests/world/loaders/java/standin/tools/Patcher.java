package standin.tools;

import java.nio.file.Files;
import java.nio.file.Paths;
import java.util.Map;

/** Program of the stand-in installer that patches the loader's name into the game. The patch contains nothing else. */
public final class Patcher {
  public static void main(String[] arguments) throws Exception {
    Step.begin("patch");
    Archive.expect("2.0");
    Map<String, byte[]> game = Archive.read(Archive.find(arguments, "--clean"));
    // The patched jar may contain only the game's classes.
    game.keySet().removeIf(name -> !name.endsWith(".class"));
    game.put("standin/brand.txt", Files.readAllBytes(Paths.get(Archive.find(arguments, "--apply"))));
    Archive.write(Archive.find(arguments, "--output"), game);
  }
}
