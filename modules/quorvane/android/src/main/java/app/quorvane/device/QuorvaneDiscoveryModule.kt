package app.quorvane.device

import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.io.IOException
import java.net.DatagramPacket
import java.net.DatagramSocket
import java.net.Inet4Address
import java.net.InetAddress
import java.net.InterfaceAddress
import java.net.NetworkInterface

private const val PORT = 7359
private val QUESTION = "Who is JellyfinServer?".toByteArray()

class QuorvaneDiscoveryModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("QuorvaneDiscovery")
    Constant("udpSupported") { true }
    Function("interfaces") {
      addresses().map { (name, it) ->
        mapOf("name" to name, "address" to it.address.hostAddress, "prefix" to it.networkPrefixLength.toInt())
      }
    }
    // On a thread of its own: all async functions of all modules share the usual one.
    AsyncFunction("discover") { waitMs: Int -> askServers(waitMs) }.runOnQueue(appContext.backgroundCoroutineScope)
  }
}

private fun addresses(): List<Pair<String, InterfaceAddress>> =
  NetworkInterface.getNetworkInterfaces()?.toList().orEmpty()
    .filter { it.isUp && !it.isLoopback }
    .flatMap { network -> network.interfaceAddresses.filter { it.address is Inet4Address }.map { network.name to it } }

/** Asks all of the network at once, and gathers the answers for that long. */
private fun askServers(waitMs: Int): List<String> {
  val answers = mutableListOf<String>()
  DatagramSocket().use { socket ->
    socket.broadcast = true
    val everyone = addresses().mapNotNull { (_, it) -> it.broadcast } + InetAddress.getByName("255.255.255.255")
    for (address in everyone.distinct()) {
      try {
        socket.send(DatagramPacket(QUESTION, QUESTION.size, address, PORT))
      } catch (unreachable: IOException) {
        // Another network may still answer.
      }
    }
    val end = System.nanoTime() + waitMs * 1_000_000L
    var left = waitMs
    while (left > 0) {
      val packet = DatagramPacket(ByteArray(4096), 4096)
      socket.soTimeout = left
      try {
        socket.receive(packet)
        answers += String(packet.data, 0, packet.length)
      } catch (over: IOException) {
        // The time is over, or the network is gone.
        break
      }
      left = ((end - System.nanoTime()) / 1_000_000).toInt()
    }
  }
  return answers
}
