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

/** Part of the tests' stand-in for the game: opens worlds to the local network and joins those of others, like the real game. */
class LanWorld {
  static final String GROUP = "224.0.2.60";
  static final int PORT = 4445;
  static final Pattern ANNOUNCEMENT = Pattern.compile("\\[MOTD\\](.*)\\[/MOTD\\]\\[AD\\](\\d+)\\[/AD\\]");

  /**
   * Opens a stand-in for a world's server, which sends back the first line of each connection.
   * @param name name of the world on the local network; empty for a server, which is not announced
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

  /** Opens a port for a world. Waits if another program uses it. */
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

  /** Joins the first world with this name on the local network. Ignores the one at `ownPort`, which is this machine's own. */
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
