package standin;

import java.io.InputStream;
import java.util.Scanner;

/** Part of the tests' stand-in for the game: reads the game's name. Mod loaders replace it with their own. */
class Brand {
  static String read() {
    InputStream name = Brand.class.getResourceAsStream("brand.txt");
    return new Scanner(name, "UTF-8").nextLine();
  }
}
