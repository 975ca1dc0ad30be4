package standin;

import java.io.File;
import java.net.URL;
import java.net.URLClassLoader;
import java.util.Arrays;
import java.util.List;

/** Starts the game that the installer has made. It finds its jar by the versions in the arguments, not by the class path. */
public final class Bootstrap {
  public static void main(String[] arguments) throws Exception {
    List<String> words = Arrays.asList(arguments);
    String side = words.contains("forgeserver") ? "server" : "client";
    for (String path : System.getProperty("legacyClassPath", "").split(File.pathSeparator)) {
      if (!path.isEmpty() && !new File(path).exists()) throw new IllegalStateException("A library is missing: " + path);
    }
    String version = find(words, "--fml.mcVersion") + "-" + find(words, "--fml.mcpVersion") + "-" + find(words, "--fml.forgeVersion");
    File jar = new File(System.getProperty("libraryDirectory"), "net/minecraft/" + side + "/" + version + "/" + side + "-" + version + "-patched.jar");
    if (!jar.exists()) throw new IllegalStateException("The patched game is missing: " + jar);
    ClassLoader loader = new URLClassLoader(new URL[] {jar.toURI().toURL()}, ClassLoader.getSystemClassLoader().getParent());
    loader.loadClass("standin.StandInGame").getMethod("main", String[].class).invoke(null, (Object) arguments);
  }

  private static String find(List<String> words, String option) {
    return words.get(words.indexOf(option) + 1);
  }
}
