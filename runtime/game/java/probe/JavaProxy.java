/** Run by a Java of any version from 8 on, it tells whether that Java is a 32-bit or a 64-bit one. */
public final class JavaProxy {
    public static void main(String[] arguments) {
        System.out.println("{\"java_arch\":\"" + System.getProperty("sun.arch.data.model") + "\"}");
    }
}
