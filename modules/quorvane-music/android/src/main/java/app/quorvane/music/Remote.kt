package app.quorvane.music

import android.os.Looper
import androidx.media3.common.C
import androidx.media3.common.Player
import androidx.media3.common.SimpleBasePlayer
import androidx.media3.common.util.UnstableApi
import com.google.common.util.concurrent.Futures
import com.google.common.util.concurrent.ListenableFuture

/**
 * The music as the lock screen, headsets, watches and cars see it: one song at a time, whichever player plays it, with
 * buttons for the next and the last one although the queue is JavaScript's. It also does what the buttons say.
 */
@androidx.annotation.OptIn(UnstableApi::class)
class Remote(private val music: Music) : SimpleBasePlayer(Looper.getMainLooper()) {
  private val always = Player.Commands.Builder().addAll(
    Player.COMMAND_PLAY_PAUSE,
    Player.COMMAND_STOP,
    Player.COMMAND_RELEASE,
    Player.COMMAND_GET_CURRENT_MEDIA_ITEM,
    Player.COMMAND_GET_TIMELINE,
    Player.COMMAND_GET_METADATA,
    Player.COMMAND_SEEK_IN_CURRENT_MEDIA_ITEM
  ).build()
  private val tracks = always.buildUpon().addAll(
    Player.COMMAND_SEEK_TO_NEXT,
    Player.COMMAND_SEEK_TO_NEXT_MEDIA_ITEM,
    Player.COMMAND_SEEK_TO_PREVIOUS,
    Player.COMMAND_SEEK_TO_PREVIOUS_MEDIA_ITEM
  ).build()
  private val places = always.buildUpon().addAll(Player.COMMAND_SEEK_BACK, Player.COMMAND_SEEK_FORWARD).build()

  fun changed() = invalidateState()

  override fun getState(): State {
    val song = music.shown
    val builder = State.Builder()
      .setAvailableCommands(if (song?.buttons == "seek") places else tracks)
      .setSeekBackIncrementMs(SKIP_MS)
      .setSeekForwardIncrementMs(SKIP_MS)
    if (song == null) return builder.build()
    val player = music.deck(song.player).player
    val offsetMs = (song.offset * 1000).toLong()
    val data = MediaItemData.Builder(song.title)
      .setMediaItem(itemOf(song))
      .setIsSeekable(true)
      .setDurationUs(if (song.duration > 0) (song.duration * 1_000_000).toLong() else C.TIME_UNSET)
      .build()
    return builder
      .setPlaylist(listOf(data))
      .setCurrentMediaItemIndex(0)
      .setPlayWhenReady(player.playWhenReady, Player.PLAY_WHEN_READY_CHANGE_REASON_USER_REQUEST)
      // After an error too: the notification would go, and with it the right to play on behind other apps.
      .setPlaybackState(if (player.playbackState == Player.STATE_IDLE) Player.STATE_READY else player.playbackState)
      .setPlaybackParameters(player.playbackParameters)
      .setContentPositionMs(PositionSupplier { player.currentPosition + offsetMs })
      .build()
  }

  private fun press(name: String, seconds: Double? = null): ListenableFuture<*> {
    Music.tell("button", mapOf("name" to name, "seconds" to seconds))
    return Futures.immediateVoidFuture()
  }

  override fun handleSetPlayWhenReady(playWhenReady: Boolean) = press(if (playWhenReady) "play" else "pause")
  override fun handleStop() = press("pause")
  /** The session goes, the music stays as it is. */
  override fun handleRelease(): ListenableFuture<*> = Futures.immediateVoidFuture()
  override fun handleSeek(mediaItemIndex: Int, positionMs: Long, seekCommand: Int) = when (seekCommand) {
    Player.COMMAND_SEEK_TO_NEXT, Player.COMMAND_SEEK_TO_NEXT_MEDIA_ITEM -> press("next")
    Player.COMMAND_SEEK_TO_PREVIOUS, Player.COMMAND_SEEK_TO_PREVIOUS_MEDIA_ITEM -> press("previous")
    else -> press("seek", if (positionMs == C.TIME_UNSET) 0.0 else positionMs / 1000.0)
  }

  private companion object {
    const val SKIP_MS = 15_000L
  }
}
