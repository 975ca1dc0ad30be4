package standin;

import java.io.InputStream;
import java.util.Scanner;

/** What the game says it is. Mod loaders put their own name into the game. */
class Brand {
  static String read() {
    InputStream name = Brand.class.getResourceAsStream("brand.txt");
    return new Scanner(name, "UTF-8").nextLine();
  }
}
