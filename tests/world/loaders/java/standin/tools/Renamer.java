package standin.tools;

import java.io.File;
import java.io.FileOutputStream;
import java.util.Map;

/**
 * Program of the stand-in installer. Where a real one renames the game's classes, it adds a file with the time, so that each jar
 * is different.
 */
public final class Renamer {
  public static void main(String[] arguments) throws Exception {
    Archive.expect("1.0");
    if (!new File(Archive.find(arguments, "--names")).exists()) throw new IllegalStateException("There are no names");
    Map<String, byte[]> game = Archive.read(Archive.find(arguments, "--input"));
    game.put("standin/renamed.txt", String.valueOf(System.nanoTime()).getBytes("UTF-8"));
    String output = Archive.find(arguments, "--output");
    // The program writes an incomplete jar first, which remains if it is killed here.
    try (FileOutputStream half = new FileOutputStream(output)) {
      half.write(game.values().iterator().next());
    }
    Step.begin("rename");
    Archive.write(output, game);
  }
}
