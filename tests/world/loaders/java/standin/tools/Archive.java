package standin.tools;

import java.io.ByteArrayOutputStream;
import java.io.File;
import java.io.FileOutputStream;
import java.io.IOException;
import java.io.InputStream;
import java.util.Collections;
import java.util.GregorianCalendar;
import java.util.Map;
import java.util.Scanner;
import java.util.TreeMap;
import java.util.zip.CRC32;
import java.util.zip.ZipEntry;
import java.util.zip.ZipFile;
import java.util.zip.ZipOutputStream;

/**
 * Library of the stand-in installer's programs, which reads and writes jars. Equal content gives equal bytes. There are two
 * editions, as real installers have such conflicts.
 */
final class Archive {
  /** Throws an error if another program's edition of this library was loaded. */
  static void expect(String edition) {
    // The file is read with the context class loader, as many libraries load their resources.
    InputStream found = Thread.currentThread().getContextClassLoader().getResourceAsStream("standin/tools/edition.txt");
    String name = new Scanner(found, "UTF-8").nextLine();
    if (!name.equals(edition)) throw new IllegalStateException("Found edition " + name + " of the library, not " + edition);
  }

  static Map<String, byte[]> read(String file) throws IOException {
    Map<String, byte[]> entries = new TreeMap<>();
    try (ZipFile zip = new ZipFile(file)) {
      for (ZipEntry entry : Collections.list(zip.entries())) {
        if (!entry.isDirectory()) entries.put(entry.getName(), readAll(zip.getInputStream(entry)));
      }
    }
    return entries;
  }

  static void write(String file, Map<String, byte[]> entries) throws IOException {
    new File(file).getParentFile().mkdirs();
    try (ZipOutputStream zip = new ZipOutputStream(new FileOutputStream(file))) {
      zip.setMethod(ZipOutputStream.STORED);
      for (Map.Entry<String, byte[]> each : entries.entrySet()) {
        byte[] content = each.getValue();
        CRC32 digest = new CRC32();
        digest.update(content);
        ZipEntry entry = new ZipEntry(each.getKey());
        entry.setTime(new GregorianCalendar(2000, 0, 1).getTimeInMillis());
        entry.setSize(content.length);
        entry.setCrc(digest.getValue());
        zip.putNextEntry(entry);
        zip.write(content);
      }
    }
  }

  static byte[] readAll(InputStream input) throws IOException {
    ByteArrayOutputStream output = new ByteArrayOutputStream();
    byte[] buffer = new byte[65536];
    for (int count; (count = input.read(buffer)) > 0; ) output.write(buffer, 0, count);
    return output.toByteArray();
  }

  /** Returns the value after an option of the program. */
  static String find(String[] arguments, String option) {
    for (int i = 0; i + 1 < arguments.length; i++) if (arguments[i].equals(option)) return arguments[i + 1];
    throw new IllegalArgumentException("There is no " + option);
  }
}
