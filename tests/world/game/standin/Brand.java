package standin;

import java.io.InputStream;
import java.util.Scanner;

/** Reads the game's brand. Mod loaders replace it with their own name. */
class Brand {
  static String read() {
    InputStream name = Brand.class.getResourceAsStream("brand.txt");
    return new Scanner(name, "UTF-8").nextLine();
  }
}
