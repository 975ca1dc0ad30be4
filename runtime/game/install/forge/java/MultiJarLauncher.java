import java.io.BufferedReader;
import java.io.ByteArrayInputStream;
import java.io.File;
import java.io.IOException;
import java.io.InputStreamReader;
import java.io.OutputStream;
import java.io.PrintStream;
import java.lang.reflect.InvocationTargetException;
import java.net.URL;
import java.net.URLClassLoader;
import java.nio.charset.StandardCharsets;
import java.util.ArrayList;
import java.util.Arrays;
import java.util.Base64;
import java.util.List;

/**
 * Runs the programs of an installer one after another in one Java process. Each line of the input is a program in Base64: class
 * path, main class and arguments, separated by NUL. An empty line ends the list, but the input stays open until the launcher
 * exits. A line is printed for each finished program. Instances of this class drop the programs' own output: a separate class
 * would be a second file to install.
 */
public final class MultiJarLauncher extends OutputStream {
    private static volatile boolean isDone;

    @Override
    public void write(int ignored) {}

    @Override
    public void write(byte[] ignored, int offset, int length) {}

    public static void main(String[] none) throws IOException {
        BufferedReader input = new BufferedReader(new InputStreamReader(System.in, StandardCharsets.UTF_8));
        List<String[]> programs = new ArrayList<>();
        for (String line = input.readLine(); line != null && !line.isEmpty(); line = input.readLine()) {
            programs.add(new String(Base64.getDecoder().decode(line), StandardCharsets.UTF_8).split("\0", -1));
        }
        endWithLauncher(input);
        // If a program exits Java, the programs after it have not run. The exit code must then not be 0.
        Runtime.getRuntime().addShutdownHook(new Thread(() -> {
            if (!isDone) Runtime.getRuntime().halt(1);
        }));

        PrintStream output = System.out;
        System.setOut(new PrintStream(new MultiJarLauncher()));
        System.setIn(new ByteArrayInputStream(new byte[0]));
        for (String[] program : programs) {
            try {
                run(program);
            } catch (Throwable failure) {
                (failure instanceof InvocationTargetException ? failure.getCause() : failure).printStackTrace();
                // Exits at once, as remaining threads of the program would keep Java running.
                Runtime.getRuntime().halt(1);
            }
            output.println("done");
            output.flush();
        }
        isDone = true;
        System.exit(0);
    }

    /** Gives each program its own class loader, as programs bring different versions of the same libraries. */
    private static void run(String[] program) throws Exception {
        List<URL> classPath = new ArrayList<>();
        for (String path : program[0].split(File.pathSeparator)) classPath.add(new File(path).toURI().toURL());
        ClassLoader platform = ClassLoader.getSystemClassLoader().getParent();
        ClassLoader loader = new URLClassLoader(classPath.toArray(new URL[0]), platform);
        // Some libraries load their parts through the thread's context class loader.
        Thread.currentThread().setContextClassLoader(loader);
        String[] arguments = Arrays.copyOfRange(program, 2, program.length);
        loader.loadClass(program[1]).getMethod("main", String[].class).invoke(null, (Object) arguments);
    }

    /** Ends Java when the launcher closes the input, or is killed: the programs would go on writing its files. */
    private static void endWithLauncher(BufferedReader input) {
        Thread watcher = new Thread(() -> {
            try {
                while (input.read() >= 0) {}
            } catch (IOException ignored) {
                // An error while reading means that the launcher has ended, too.
            }
            Runtime.getRuntime().halt(1);
        });
        watcher.setDaemon(true);
        watcher.start();
    }
}
