package standin;

import java.io.BufferedReader;
import java.io.IOException;
import java.io.InputStreamReader;
import java.io.PrintStream;
import java.net.BindException;
import java.net.DatagramPacket;
import java.net.DatagramSocket;
import java.net.InetAddress;
import java.net.MulticastSocket;
import java.net.ServerSocket;
import java.net.Socket;
import java.nio.charset.StandardCharsets;
import java.util.concurrent.locks.LockSupport;
import java.util.regex.Matcher;
import java.util.regex.Pattern;

/** What the game does with worlds of the local network: it tells of its own, and finds those of others. */
class LanWorld {
  static final String GROUP = "224.0.2.60";
  static final int PORT = 4445;
  static final Pattern ANNOUNCEMENT = Pattern.compile("\\[MOTD\\](.*)\\[/MOTD\\]\\[AD\\](\\d+)\\[/AD\\]");

  /**
   * Answers each line with the same line, for as long as the game runs.
   * @param name empty for a server, which tells nobody of itself
   */
  static void host(int port, String name) throws IOException {
    ServerSocket server = open(port);
    System.out.println("World at " + server.getLocalPort());
    new Thread(() -> {
      while (true) {
        try (Socket player = server.accept()) {
          new PrintStream(player.getOutputStream(), true).println(readLine(player));
        } catch (IOException error) {
          error.printStackTrace();
        }
      }
    }).start();
    if (!name.isEmpty()) announce(server.getLocalPort(), name);
  }

  /** Waits while somebody else has the port. */
  static ServerSocket open(int port) throws IOException {
    while (true) {
      try {
        return new ServerSocket(port);
      } catch (BindException error) {
        LockSupport.parkNanos(50_000_000);
      }
    }
  }

  static void announce(int port, String name) {
    new Thread(() -> {
      try (DatagramSocket socket = new DatagramSocket()) {
        byte[] text = ("[MOTD]" + name + "[/MOTD][AD]" + port + "[/AD]").getBytes(StandardCharsets.UTF_8);
        while (true) {
          socket.send(new DatagramPacket(text, text.length, InetAddress.getByName(GROUP), PORT));
          Thread.sleep(1500);
        }
      } catch (IOException | InterruptedException error) {
        error.printStackTrace();
      }
    }).start();
  }

  /** Plays in the first world of this name that is found, but for one at the port: it is this machine's own. */
  static void join(String name, String ownPort) throws IOException {
    try (MulticastSocket socket = new MulticastSocket(PORT)) {
      socket.joinGroup(InetAddress.getByName(GROUP));
      while (true) {
        DatagramPacket packet = new DatagramPacket(new byte[1024], 1024);
        socket.receive(packet);
        Matcher world = ANNOUNCEMENT.matcher(new String(packet.getData(), 0, packet.getLength(), StandardCharsets.UTF_8));
        if (!world.find() || !world.group(1).equals(name) || world.group(2).equals(ownPort)) continue;
        try (Socket player = new Socket(packet.getAddress(), Integer.parseInt(world.group(2)))) {
          new PrintStream(player.getOutputStream(), true).println("Hello " + name);
          System.out.println("Answer: " + readLine(player));
          return;
        }
      }
    }
  }

  static String readLine(Socket socket) throws IOException {
    return new BufferedReader(new InputStreamReader(socket.getInputStream(), StandardCharsets.UTF_8)).readLine();
  }
}
