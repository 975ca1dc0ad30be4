import java.io.File;
import java.lang.reflect.Method;
import java.nio.file.Files;
import java.nio.file.Path;
import java.nio.file.Paths;
import java.security.MessageDigest;

/** Converts mappings into the format that has the given digest. Nothing but the digest tells which format is wanted. */
public final class Main {
    public static void main(String[] arguments) throws Exception {
        Path output = Paths.get(arguments[1]);
        Class<?> type = findLibrary();
        Object names = type.getMethod("load", File.class).invoke(null, new File(arguments[0]));
        Class<?> format = Class.forName(type.getName() + "$Format");
        Method write = type.getMethod("write", Path.class, format, boolean.class);
        for (Object form : format.getEnumConstants()) {
            if (!((Enum<?>) form).name().startsWith("TSRG")) continue;
            for (boolean isReversed : new boolean[] {false, true}) {
                write.invoke(names, output, form, isReversed);
                if (digest(output).equals(arguments[2])) return;
            }
        }
        Files.deleteIfExists(output);
        System.err.println("No form of " + arguments[0] + " has the digest " + arguments[2]);
        System.exit(1);
    }

    private static Class<?> findLibrary() throws ClassNotFoundException {
        try {
            return Class.forName("net.minecraftforge.srgutils.IMappingFile");
        } catch (ClassNotFoundException missing) {
            return Class.forName("net.neoforged.srgutils.IMappingFile");
        }
    }

    private static String digest(Path file) throws Exception {
        StringBuilder text = new StringBuilder();
        for (byte part : MessageDigest.getInstance("SHA-1").digest(Files.readAllBytes(file))) text.append(String.format("%02x", part));
        return text.toString();
    }
}
