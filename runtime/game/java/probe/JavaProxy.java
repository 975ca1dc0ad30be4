/** Prints the processor architecture of the Java that runs this class, and whether it is 32-bit or 64-bit. Works from Java 8 on. */
public final class JavaProxy {
    public static void main(String[] arguments) {
        String bits = System.getProperty("sun.arch.data.model");
        System.out.println("{\"java_arch\":\"" + bits + "\",\"os_arch\":\"" + System.getProperty("os.arch") + "\"}");
    }
}
