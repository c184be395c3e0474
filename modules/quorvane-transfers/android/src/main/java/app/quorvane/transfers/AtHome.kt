package app.quorvane.transfers

import java.net.URL

/** What any server may know: it tells of the file and the app, not of the user. */
private val FOR_ALL = setOf("range", "if-range", "user-agent")

private val URL.place get() = Triple(protocol, host.lowercase(), if (port < 0) defaultPort else port)

/** Many servers send everybody on from http to https. */
private fun isAtHome(home: URL, url: URL): Boolean =
  url.place == home.place || (home.protocol == "http" && url.protocol == "https" && url.host.equals(home.host, true))

/**
 * The headers of a file or stream are for its own server, `home`, and may hold the user's token. Whoever that leads on to, such
 * as a store of files or a hotel's page for signing in, gets none of them.
 */
fun headersFor(url: URL, home: URL, headers: Map<String, String>): Map<String, String> =
  if (isAtHome(home, url)) headers else headers.filterKeys { it.lowercase() in FOR_ALL }
