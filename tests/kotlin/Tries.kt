package tries

import app.quorvane.device.NewPackages
import app.quorvane.device.Refusal
import app.quorvane.nearby.Links
import app.quorvane.nearby.SharedFiles
import app.quorvane.transfers.Place
import app.quorvane.transfers.Transfer
import app.quorvane.transfers.headersFor
import com.sun.net.httpserver.HttpServer
import java.io.File
import java.io.IOException
import java.net.InetSocketAddress
import java.net.Socket
import java.net.SocketTimeoutException
import java.net.URL
import java.security.MessageDigest
import java.util.concurrent.LinkedBlockingQueue
import java.util.concurrent.TimeUnit
import kotlin.system.exitProcess

private fun expect(what: String, found: Any?, wanted: Any?) {
  if (found != wanted) throw AssertionError("$what: $found instead of $wanted")
}

/** Answers "/moved?to=ADDRESS" by sending on to there, and all else with the names of the headers that it got. */
private fun server(): HttpServer = HttpServer.create(InetSocketAddress("127.0.0.1", 0), 0).apply {
  createContext("/") { exchange ->
    val place = exchange.requestURI.query?.substringAfter("to=")
    val got = listOf("X-Key", "Authorization", "Range", "User-Agent").filter { exchange.requestHeaders[it]?.first() == "own" }
    val text = got.joinToString().toByteArray()
    if (place != null) exchange.responseHeaders["Location"] = place
    exchange.sendResponseHeaders(if (place != null) 302 else 200, text.size.toLong())
    exchange.responseBody.use { it.write(text) }
  }
  start()
}

private fun keyFor(url: String, home: String) = headersFor(URL(url), URL(home), mapOf("X-Key" to "own"))["X-Key"]

private fun headersStayWithTheirServer() {
  val places = mapOf(
    "http://home:8096" to listOf("http://HOME:8096/a", "https://home/a"),
    "https://home" to listOf("https://home:443/a")
  )
  val foreign = mapOf(
    "http://home:8096" to listOf("http://home:8097/a", "http://home.other:8096/a"),
    "https://home" to listOf("http://home/a", "https://home:8920/a")
  )
  for ((home, urls) in places) for (url in urls) expect(url, keyFor(url, home), "own")
  for ((home, urls) in foreign) for (url in urls) expect(url, keyFor(url, home), null)

  val (home, other) = listOf(server(), server())
  val address = "http://127.0.0.1:${home.address.port}"
  val headers = listOf("X-Key", "Authorization", "Range", "User-Agent").associateWith { "own" }
  val cases = mapOf(
    "$address/film" to headers.keys.joinToString(),
    "$address/moved?to=/film" to headers.keys.joinToString(),
    "$address/moved?to=http://127.0.0.1:${other.address.port}/film" to "Range, User-Agent"
  )
  for ((url, wanted) in cases) {
    val events = LinkedBlockingQueue<String>()
    val file = File.createTempFile("film", null)
    val transfer = Transfer(url, headers) { event, _ -> events += event }
    transfer.start()
    expect(url, events.poll(5, TimeUnit.SECONDS), "answered")
    transfer.save(Place(file, 0))
    expect(url, events.poll(5, TimeUnit.SECONDS), "saved")
    expect(url, file.readText(), wanted)
    file.delete()
  }
  for (server in listOf(home, other)) server.stop(0)
}

/** A player asks the port that takes the messages, and gets the part of the file that it wants. */
private fun devicesTalkAndShareFiles() {
  val heard = LinkedBlockingQueue<String>()
  fun device(name: String, files: SharedFiles) =
    Links({ 0.0 }, files) { event, facts -> heard += "$name $event ${facts["text"] ?: facts["reason"] ?: ""}".trim() }
  fun hear(vararg wanted: String) =
    expect("messages", List(wanted.size) { heard.poll(5, TimeUnit.SECONDS) }.toSet(), wanted.toSet())

  val files = SharedFiles()
  val host = device("host", files)
  val guest = device("guest", SharedFiles())
  val port = host.listen()
  val link = guest.connect(Socket(), "127.0.0.1", port)
  // The first letter tells a message from a player's request.
  hear("guest onSocketOpen")
  guest.send(listOf(link), """{"t":"hello"}""")
  hear("host onSocketOpen", """host onFrame {"t":"hello"}""")

  val film = File.createTempFile("film", null).apply { writeText("0123456789") }
  files.share("/film", film, "video/mp4")
  for ((range, wanted) in mapOf("bytes=2-4" to "234", "bytes=-3" to "789", "bytes=8-" to "89")) {
    val player = URL("http://127.0.0.1:$port/film").openConnection()
    player.setRequestProperty("Range", range)
    expect(range, player.getInputStream().reader().readText(), wanted)
  }
  film.delete()

  // A neighbour gets so many connections and no more: there must be some for the others.
  Thread.sleep(200)
  val greedy = List(60) { Socket("127.0.0.1", port).apply { soTimeout = 1 } }
  Thread.sleep(500)
  fun isOpen(call: Socket) = try { call.getInputStream().read() >= 0 } catch (silent: SocketTimeoutException) { true } catch (ended: IOException) { false }
  // One is the guest's link.
  expect("calls", greedy.count(::isOpen), 15)
  greedy.forEach { it.close() }

  host.stopAll()
  hear("host onSocketClosed closed", "guest onSocketClosed lost")
}

private fun updatesAreKeptOnlyAsAnnounced() {
  val folder = File.createTempFile("updates", null).apply { delete() }
  val bytes = ByteArray(1_000_000) { it.toByte() }
  val sum = MessageDigest.getInstance("SHA-256").digest(bytes).joinToString("") { "%02x".format(it) }
  var asked = 0
  val server = HttpServer.create(InetSocketAddress("127.0.0.1", 0), 0).apply {
    createContext("/") { exchange ->
      asked++
      exchange.sendResponseHeaders(if (exchange.requestURI.path == "/gone") 404 else 200, bytes.size.toLong())
      exchange.responseBody.use { it.write(bytes) }
    }
    start()
  }
  val address = "http://127.0.0.1:${server.address.port}"
  var told = 0L
  val packages = NewPackages(folder) { done, _ -> told = done }
  fun load(url: String, sha256: String = sum, size: Long = 1_000_000) =
    try {
      packages.load(url, sha256, size, "../new.apk").length()
    } catch (refusal: Refusal) {
      refusal.message
    }

  expect("another sum", load(address, sha256 = sum.reversed()), "The update arrived damaged.")
  expect("too short", load(address, size = 2_000_000), "The update arrived damaged.")
  expect("too long", load(address, size = 10), "The update is larger than announced.")
  expect("gone", load("$address/gone"), "The update server answered 404.")
  expect("nobody there", load("http://127.0.0.1:1"), "The connection was lost.")
  expect("no room", load(address, size = Long.MAX_VALUE), "There is not enough free space for the update.")
  expect("what is left of them", folder.list()?.size, 0)

  asked = 0
  repeat(2) { expect("as announced", load(address), 1_000_000L) }
  expect("loaded once", asked, 1)
  expect("progress", told, 1_000_000L)
  packages.forgetBefore(System.currentTimeMillis() + 5000)
  expect("after the update", folder.list()?.size, 0)
  folder.delete()
  server.stop(0)
}

fun main() {
  try {
    headersStayWithTheirServer()
    devicesTalkAndShareFiles()
    updatesAreKeptOnlyAsAnnounced()
  } catch (failure: Throwable) {
    failure.printStackTrace()
    exitProcess(1)
  }
  println("What needs no Android works.")
  exitProcess(0)
}
