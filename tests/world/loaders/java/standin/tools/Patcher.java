package standin.tools;

import java.nio.file.Files;
import java.nio.file.Paths;
import java.util.Map;

/** Puts the loader's name, which is all that the patch holds, into the game. */
public final class Patcher {
  public static void main(String[] arguments) throws Exception {
    Step.begin("patch");
    Archive.expect("2.0");
    Map<String, byte[]> game = Archive.read(Archive.find(arguments, "--clean"));
    // Whatever else the jar has is not the game's.
    game.keySet().removeIf(name -> !name.endsWith(".class"));
    game.put("standin/brand.txt", Files.readAllBytes(Paths.get(Archive.find(arguments, "--apply"))));
    Archive.write(Archive.find(arguments, "--output"), game);
  }
}
