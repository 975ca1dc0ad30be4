/** Run by a Java of any version from 8 on, it tells for which processor that Java is, and whether it is a 32-bit or a 64-bit one. */
public final class JavaProxy {
    public static void main(String[] arguments) {
        String bits = System.getProperty("sun.arch.data.model");
        System.out.println("{\"java_arch\":\"" + bits + "\",\"os_arch\":\"" + System.getProperty("os.arch") + "\"}");
    }
}
