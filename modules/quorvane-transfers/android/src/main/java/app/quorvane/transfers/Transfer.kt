package app.quorvane.transfers

import java.io.File
import java.io.IOException
import java.io.RandomAccessFile
import java.net.HttpURLConnection
import java.net.URL
import java.util.concurrent.LinkedBlockingQueue

private const val CONNECT_MS = 20_000
// A server that converts a film may need a while for the first of it.
private const val READ_MS = 60_000
private const val TELL_EVERY_MS = 1000L
private val MOVED = listOf(301, 302, 303, 307, 308)

class Place(val file: File, val at: Long)

/** One file on its way, on a thread of its own. No Android in here, so that it can be tried on any computer. */
class Transfer(
  private val url: String,
  private val headers: Map<String, String>,
  private val tell: (event: String, facts: Map<String, Any>) -> Unit
) : Thread("download") {
  private val places = LinkedBlockingQueue<Place>(1)
  @Volatile private var connection: HttpURLConnection? = null
  @Volatile private var isClosed = false

  fun save(place: Place) {
    places.offer(place)
  }

  /** What is stored stays. Waits until the file is free. */
  fun close() {
    isClosed = true
    interrupt()
    connection?.disconnect()
    join()
  }

  override fun run() {
    try {
      fetch()
    } catch (full: FullDisk) {
      fail(full.message)
    } catch (lost: IOException) {
      fail("The connection was lost")
    } catch (closed: InterruptedException) {
      // Nobody waits for it any more.
    } catch (failure: Exception) {
      fail(failure.javaClass.simpleName)
    } finally {
      connection?.disconnect()
    }
  }

  private fun fail(message: String?) {
    if (!isClosed) tell("failed", mapOf("message" to (message ?: "")))
  }

  private fun ask(place: URL, hops: Int = 5): HttpURLConnection {
    val open = place.openConnection() as HttpURLConnection
    connection = open
    open.instanceFollowRedirects = false
    open.connectTimeout = CONNECT_MS
    open.readTimeout = READ_MS
    for ((name, value) in headersFor(place, URL(url), headers)) open.setRequestProperty(name, value)
    // Asked for packed, the length would be that of the packed file.
    open.setRequestProperty("Accept-Encoding", "identity")
    val next = if (open.responseCode in MOVED) open.getHeaderField("Location")?.let { URL(place, it) } else null
    if (next == null || hops == 0 || isClosed) return open
    open.disconnect()
    return ask(next, hops - 1)
  }

  private fun fetch() {
    val open = ask(URL(url))
    val status = open.responseCode
    val answer = open.headerFields.entries.filter { it.key != null }.associate { it.key to it.value.joinToString() }
    if (isClosed) return
    tell("answered", mapOf("status" to status, "headers" to answer))
    val place = places.take()
    val bytes = store(open, place)
    if (!isClosed) tell("saved", mapOf("bytes" to bytes.toDouble()))
  }

  private fun store(open: HttpURLConnection, place: Place): Long {
    place.file.parentFile?.mkdirs()
    var bytes = 0L
    var toldAt = System.nanoTime()
    RandomAccessFile(place.file, "rw").use { file ->
      orFull { file.setLength(place.at) }
      file.seek(place.at)
      val block = ByteArray(256 * 1024)
      open.inputStream.use { input ->
        while (!isClosed) {
          val count = input.read(block)
          if (count < 0) break
          orFull { file.write(block, 0, count) }
          bytes += count
          val now = System.nanoTime()
          if (now - toldAt < TELL_EVERY_MS * 1_000_000) continue
          toldAt = now
          tell("progress", mapOf("bytes" to bytes.toDouble()))
        }
      }
      orFull { file.fd.sync() }
    }
    return bytes
  }

  private class FullDisk(failure: IOException) : Exception("No space left on the disk", failure)

  private inline fun orFull(write: () -> Unit) =
    try {
      write()
    } catch (failure: IOException) {
      throw FullDisk(failure)
    }
}
