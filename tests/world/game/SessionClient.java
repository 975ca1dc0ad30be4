import java.io.InputStream;
import java.net.HttpURLConnection;
import java.net.URL;
import java.security.KeyFactory;
import java.security.PublicKey;
import java.security.Signature;
import java.security.spec.X509EncodedKeySpec;
import java.util.Base64;
import java.util.regex.Matcher;
import java.util.regex.Pattern;

/**
 * Sends an authentication server the requests with which a player joins a server, like the real game, and prints a line for each
 * answer.
 * Arguments: URL of the authentication server, name and id of the player.
 */
public class SessionClient {
  static String server;

  public static void main(String[] arguments) throws Exception {
    server = arguments[0];
    String sessions = server + "/sessionserver/session/minecraft/";
    String name = arguments[1];
    String id = arguments[2];

    String metadata = request("GET", server);
    System.out.println(find("serverName", metadata));
    request("POST", sessions + "join");
    System.out.println("joined");
    String player = request("GET", sessions + "hasJoined?username=" + name + "&serverId=1");
    System.out.println(find("id", player).equals(id) && find("name", player).equals(name) ? "found" : player);

    String profile = request("GET", sessions + "profile/" + id + "?unsigned=false");
    Matcher textures = Pattern.compile("\"value\":\"([^\"]+)\",\"signature\":\"([^\"]+)\"").matcher(profile);
    textures.find();
    Signature signature = Signature.getInstance("SHA1withRSA");
    signature.initVerify(readKey(find("signaturePublickey", metadata)));
    signature.update(textures.group(1).getBytes("US-ASCII"));
    System.out.println(signature.verify(Base64.getDecoder().decode(textures.group(2))) ? "signed" : "not signed");
    System.out.println(request("GET", find("url", new String(Base64.getDecoder().decode(textures.group(1)), "UTF-8"))));
  }

  static PublicKey readKey(String pem) throws Exception {
    String key = pem.replace("\\n", "").replaceAll("-----[^-]+-----", "");
    return KeyFactory.getInstance("RSA").generatePublic(new X509EncodedKeySpec(Base64.getDecoder().decode(key)));
  }

  static String request(String method, String address) throws Exception {
    HttpURLConnection connection = (HttpURLConnection) new URL(address).openConnection();
    connection.setRequestMethod(method);
    if (method.equals("POST")) {
      connection.setDoOutput(true);
      connection.getOutputStream().write("{\"accessToken\":\"0\"}".getBytes("UTF-8"));
    }
    try (InputStream answer = connection.getInputStream()) {
      return new String(answer.readAllBytes(), "UTF-8");
    }
  }

  static String find(String field, String json) {
    Matcher matcher = Pattern.compile("\"" + field + "\":\"([^\"]*)\"").matcher(json);
    return matcher.find() ? matcher.group(1) : "no " + field + " in " + json;
  }
}
