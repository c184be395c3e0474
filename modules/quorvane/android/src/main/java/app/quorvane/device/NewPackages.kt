package app.quorvane.device

import java.io.File
import java.io.IOException
import java.io.InputStream
import java.io.OutputStream
import java.net.HttpURLConnection
import java.net.URL
import java.security.MessageDigest

private const val TELL_EVERY = 512 * 1024L

/** Why an update can't be put in, in a sentence for the user. */
class Refusal(message: String) : IOException(message)

/** Brings new packages of the app into a folder. One stays only if it is as announced. */
class NewPackages(private val folder: File, private val tell: (done: Long, total: Long) -> Unit) {
  fun load(url: String, sha256: String, size: Long, name: String): File {
    val file = File(folder, File(name).name)
    // It is here already when the user had to allow installing first.
    if (file.length() == size && file.inputStream().use { copy(it, null, size) } == sha256) return file
    folder.deleteRecursively()
    folder.mkdirs()
    if (!hasRoom(file, size)) throw noRoom()
    try {
      save(url, file, sha256, size)
    } catch (failure: IOException) {
      // What the system says of it names addresses and classes.
      val reason = failure as? Refusal ?: if (hasRoom(file, size)) Refusal("The connection was lost.") else noRoom()
      file.delete()
      throw reason
    }
    return file
  }

  /** Those that were loaded before the app was last updated have done their work. */
  fun forgetBefore(time: Long) = folder.listFiles().orEmpty().filter { it.lastModified() < time }.forEach { it.delete() }

  private fun hasRoom(file: File, size: Long) = folder.usableSpace + file.length() >= size
  private fun noRoom() = Refusal("There is not enough free space for the update.")

  private fun save(url: String, file: File, sha256: String, size: Long) {
    val connection = URL(url).openConnection() as HttpURLConnection
    connection.connectTimeout = 15_000
    connection.readTimeout = 30_000
    try {
      if (connection.responseCode != 200) throw Refusal("The update server answered ${connection.responseCode}.")
      val found = connection.inputStream.use { from -> file.outputStream().use { copy(from, it, size) } }
      if (file.length() != size || found != sha256) throw Refusal("The update arrived damaged.")
    } finally {
      connection.disconnect()
    }
  }

  /** Answers the digest of all that came. */
  private fun copy(from: InputStream, to: OutputStream?, size: Long): String {
    val digest = MessageDigest.getInstance("SHA-256")
    val block = ByteArray(64 * 1024)
    var done = 0L
    while (true) {
      val count = from.read(block)
      if (count < 0) break
      if (to != null && done / TELL_EVERY != (done + count) / TELL_EVERY) tell(done + count, size)
      done += count
      if (done > size) throw Refusal("The update is larger than announced.")
      digest.update(block, 0, count)
      to?.write(block, 0, count)
    }
    tell(done, size)
    return digest.digest().joinToString("") { "%02x".format(it) }
  }
}
