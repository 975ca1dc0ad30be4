package standin.tools;

import java.util.Map;
import java.util.TreeMap;

/** Program of the stand-in installer that splits the game's jar into classes and other files. */
public final class Splitter {
  public static void main(String[] arguments) throws Exception {
    Step.begin("split");
    Archive.expect("1.0");
    Map<String, byte[]> classes = new TreeMap<>(Archive.read(Archive.find(arguments, "--input")));
    Map<String, byte[]> others = new TreeMap<>(classes);
    classes.keySet().removeIf(name -> !name.endsWith(".class"));
    others.keySet().removeAll(classes.keySet());
    Archive.write(Archive.find(arguments, "--slim"), classes);
    Archive.write(Archive.find(arguments, "--extra"), others);
  }
}
