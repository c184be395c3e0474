package app.quorvane.music

import android.content.Context
import android.content.Intent
import android.net.Uri
import androidx.media3.common.MediaItem
import androidx.media3.common.MediaMetadata
import androidx.media3.common.Player
import androidx.media3.common.util.UnstableApi
import androidx.media3.session.CommandButton
import androidx.media3.session.MediaSession

/** The players with what they share: the right to be heard, the lock screen and the service. Main thread only. */
@androidx.annotation.OptIn(UnstableApi::class)
class Music private constructor(private val context: Context) {
  private val decks = mutableMapOf<Int, Deck>()
  private val focus = Focus(context, ::focusLost, ::focusBack)
  private var silenced = listOf<Deck>()
  val remote = Remote(this)
  var shown: LockScreenSong? = null
    private set
  var session: MediaSession? = null
    set(value) {
      field = value
      showButtons()
    }

  fun deck(number: Int): Deck = decks.getOrPut(number) {
    Deck(context) { event, facts ->
      if (number == shown?.player) remote.changed()
      tell(event, facts + ("player" to number))
    }.also { all = all + (number to it) }
  }

  fun play(number: Int) {
    silenced = listOf()
    // Refused during a call.
    if (!focus.take()) return
    deck(number).play()
    try {
      context.startService(Intent(context, MusicService::class.java))
    } catch (error: IllegalStateException) {
      // Not in front: it runs already, or Android doesn't want it now.
    }
  }
  fun pause(number: Int) {
    // The other one may go on after a call.
    silenced = silenced - deck(number)
    deck(number).player.pause()
    if (decks.values.none { it.player.playWhenReady }) focus.leave()
  }

  private fun focusLost(forGood: Boolean) {
    val playing = decks.values.filter { it.player.playWhenReady }
    for (deck in playing) deck.player.pause()
    silenced = if (forGood) listOf() else playing
  }
  private fun focusBack() {
    for (deck in silenced) deck.play()
    silenced = listOf()
  }

  fun show(song: LockScreenSong) {
    shown = song
    showButtons()
    remote.changed()
  }
  private fun showButtons() {
    fun button(icon: Int, command: Int, slot: Int) =
      CommandButton.Builder(icon).setPlayerCommand(command).setSlots(slot).build()
    session?.setMediaButtonPreferences(
      if (shown?.buttons != "seek") listOf()
      else listOf(
        button(CommandButton.ICON_SKIP_BACK_15, Player.COMMAND_SEEK_BACK, CommandButton.SLOT_BACK),
        button(CommandButton.ICON_SKIP_FORWARD_15, Player.COMMAND_SEEK_FORWARD, CommandButton.SLOT_FORWARD)
      )
    )
  }
  fun hide() {
    shown = null
    remote.changed()
    context.stopService(Intent(context, MusicService::class.java))
  }

  fun end() {
    for (deck in decks.values) {
      deck.player.pause()
      deck.clear()
    }
    focus.leave()
    hide()
  }

  companion object {
    /** Events for JavaScript; they arrive with the screen off too. */
    @Volatile var tell: (String, Map<String, Any?>) -> Unit = { _, _ -> }

    /** For a caller on another thread. */
    @Volatile private var all = mapOf<Int, Deck>()
    fun statusOf(number: Int): Map<String, Any?> = all[number]?.status ?: mapOf(
      "index" to 0, "time" to 0.0, "duration" to 0.0,
      "playing" to false, "buffering" to false, "loaded" to false, "finished" to false
    )

    private var made: Music? = null
    fun of(context: Context): Music = made ?: Music(context).also { made = it }
    fun endAll() = made?.end()
  }
}

fun itemOf(song: LockScreenSong): MediaItem {
  val facts = MediaMetadata.Builder()
    .setTitle(song.title)
    .setArtist(song.artist)
    .setAlbumTitle(song.album)
    .setArtworkUri(song.artwork?.let(Uri::parse))
    .build()
  return MediaItem.Builder().setMediaId(song.title).setMediaMetadata(facts).build()
}
