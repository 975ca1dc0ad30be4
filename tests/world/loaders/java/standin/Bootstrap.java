package standin;

import java.io.File;
import java.io.InputStream;
import java.net.URL;
import java.net.URLClassLoader;
import java.util.Arrays;
import java.util.List;
import java.util.Scanner;
import java.util.zip.ZipFile;

/**
 * Stand-in for the program that starts a patched game. Like the real one, it finds the game's jar by the versions in the
 * arguments, not on the class path.
 */
public final class Bootstrap {
  public static void main(String[] arguments) throws Exception {
    List<String> words = Arrays.asList(arguments);
    String side = words.contains("forgeserver") ? "server" : "client";
    for (String path : System.getProperty("legacyClassPath", "").split(File.pathSeparator)) {
      if (!path.isEmpty() && !new File(path).exists()) throw new IllegalStateException("A library is missing: " + path);
    }
    InputStream list = Bootstrap.class.getResourceAsStream("/shim.list");
    if (list != null) new ZipFile(new File(System.getProperty("libraryDirectory"), new Scanner(list, "UTF-8").nextLine())).close();
    String names = find(words, "--fml.mcVersion") + "-" + find(words, "--fml.mcpVersion");
    if (names.startsWith("1.20.1-")) new ZipFile(findJar(side, names, "srg")).close();
    File jar = findJar(side, names + "-" + find(words, "--fml.forgeVersion"), "patched");
    ClassLoader loader = new URLClassLoader(new URL[] {jar.toURI().toURL()}, ClassLoader.getSystemClassLoader().getParent());
    loader.loadClass("standin.StandInGame").getMethod("main", String[].class).invoke(null, (Object) arguments);
  }

  private static File findJar(String side, String version, String kind) {
    String path = "net/minecraft/" + side + "/" + version + "/" + side + "-" + version + "-" + kind + ".jar";
    File jar = new File(System.getProperty("libraryDirectory"), path);
    if (!jar.exists()) throw new IllegalStateException("The " + kind + " game is missing: " + jar);
    return jar;
  }

  private static String find(List<String> words, String option) {
    return words.get(words.indexOf(option) + 1);
  }
}
