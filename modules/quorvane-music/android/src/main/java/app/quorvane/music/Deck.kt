package app.quorvane.music

import android.content.Context
import android.os.Handler
import android.os.Looper
import android.os.SystemClock
import androidx.media3.common.AudioAttributes
import androidx.media3.common.C
import androidx.media3.common.MediaItem
import androidx.media3.common.PlaybackException
import androidx.media3.common.Player
import androidx.media3.common.util.UnstableApi
import androidx.media3.datasource.DefaultDataSource
import androidx.media3.datasource.DefaultHttpDataSource
import androidx.media3.datasource.HttpDataSource
import androidx.media3.exoplayer.DefaultLoadControl
import androidx.media3.exoplayer.ExoPlayer
import androidx.media3.exoplayer.source.DefaultMediaSourceFactory
import androidx.media3.exoplayer.upstream.DefaultLoadErrorHandlingPolicy
import androidx.media3.exoplayer.upstream.LoadErrorHandlingPolicy
import androidx.media3.extractor.DefaultExtractorsFactory

/** One of the players: what JavaScript puts into its list follows without a gap. Main thread only, but for `status`. */
@androidx.annotation.OptIn(UnstableApi::class)
class Deck(context: Context, private val tell: (String, Map<String, Any?>) -> Unit) {
  private val main = Handler(Looper.getMainLooper())
  val player: ExoPlayer = makePlayer(context)
  private var index = 0

  private class Told(val facts: Map<String, Any?>, val seconds: Double, val at: Long, val speed: Float)
  @Volatile private var told = Told(mapOf(), 0.0, 0, 0f)

  /** For JavaScript's thread: the last one, carried on by the time since then. */
  val status: Map<String, Any?>
    get() = told.let {
      it.facts + ("time" to it.seconds + (SystemClock.elapsedRealtime() - it.at) / 1000.0 * it.speed)
    }

  init {
    player.addListener(object : Player.Listener {
      override fun onMediaItemTransition(mediaItem: MediaItem?, reason: Int) {
        val from = index
        index = player.currentMediaItemIndex
        // Other reasons than another track are no business of JavaScript's: it changed the list itself.
        if (mediaItem != null && index > from) tell("track", mapOf("from" to from, "to" to index))
      }
      override fun onPlayerError(error: PlaybackException) =
        tell("failed", mapOf("uri" to player.currentMediaItem?.mediaId, "message" to error.errorCodeName))
      override fun onEvents(player: Player, events: Player.Events) {
        if (events.containsAny(Player.EVENT_IS_PLAYING_CHANGED, Player.EVENT_PLAYBACK_STATE_CHANGED)) tellStatus()
      }
    })
  }

  fun add(uri: String, startAt: Double) {
    val item = MediaItem.Builder().setMediaId(uri).setUri(uri).build()
    if (player.mediaItemCount > 0) return player.addMediaItem(item)
    player.setMediaItem(item, (startAt * 1000).toLong())
    player.prepare()
  }
  fun clear() {
    index = 0
    player.clearMediaItems()
    tellStatus()
  }
  fun play() {
    // After an error a player is idle until it is prepared again.
    if (player.playbackState == Player.STATE_IDLE) player.prepare()
    player.play()
    main.removeCallbacks(tick)
    main.post(tick)
  }
  fun seekTo(seconds: Double) {
    player.seekTo((seconds * 1000).toLong())
    tellStatus()
  }
  fun setRate(rate: Float) {
    player.setPlaybackSpeed(rate)
    tellStatus()
  }

  private val tick = object : Runnable {
    override fun run() {
      tellStatus()
      val goesOn = player.playbackState == Player.STATE_READY || player.playbackState == Player.STATE_BUFFERING
      if (player.playWhenReady && goesOn) main.postDelayed(this, STATUS_MS)
    }
  }

  private fun tellStatus() {
    val state = player.playbackState
    val isEmpty = player.mediaItemCount == 0
    val known = player.duration != C.TIME_UNSET
    val loads = state == Player.STATE_BUFFERING
    val seconds = player.currentPosition / 1000.0
    val facts = mapOf(
      "index" to index,
      "duration" to if (known) player.duration / 1000.0 else 0.0,
      "playing" to (player.playWhenReady && (loads || state == Player.STATE_READY)),
      "buffering" to (player.playWhenReady && loads),
      "loaded" to (!isEmpty && (state == Player.STATE_READY || state == Player.STATE_ENDED || loads && known)),
      "finished" to (!isEmpty && state == Player.STATE_ENDED)
    )
    val speed = if (player.isPlaying) player.playbackParameters.speed else 0f
    told = Told(facts, seconds, SystemClock.elapsedRealtime(), speed)
    tell("status", facts + ("time" to seconds))
  }

  private fun makePlayer(context: Context): ExoPlayer {
    val http = DefaultHttpDataSource.Factory().setAllowCrossProtocolRedirects(true)
    // Plain MP3 and AAC files hold no table of places: seeking reckons with their bit rate.
    val formats = DefaultExtractorsFactory().setConstantBitrateSeekingEnabled(true)
    val sources = DefaultMediaSourceFactory(DefaultDataSource.Factory(context, http), formats)
      .setLoadErrorHandlingPolicy(Patience())
    val music = AudioAttributes.Builder().setUsage(C.USAGE_MEDIA).setContentType(C.AUDIO_CONTENT_TYPE_MUSIC).build()
    return ExoPlayer.Builder(context, sources)
      .setLooper(Looper.getMainLooper())
      // Not its own audio focus: see Focus.
      .setAudioAttributes(music, false)
      .setHandleAudioBecomingNoisy(true)
      .setWakeMode(C.WAKE_MODE_NETWORK)
      .setLoadControl(DefaultLoadControl.Builder().setBufferDurationsMs(60_000, 300_000, 500, 1500).build())
      .build()
  }

  /** About two minutes of tunnel. Who answers and says no has no line to wait for: JavaScript knows what to do. */
  private class Patience : DefaultLoadErrorHandlingPolicy(30) {
    override fun getRetryDelayMsFor(info: LoadErrorHandlingPolicy.LoadErrorInfo): Long {
      val status = (info.exception as? HttpDataSource.InvalidResponseCodeException)?.responseCode ?: 0
      val isFinal = status in 400..499 || (status >= 500 && info.errorCount > SERVER_ERRORS)
      return if (isFinal) C.TIME_UNSET else super.getRetryDelayMsFor(info)
    }
  }

  private companion object {
    const val SERVER_ERRORS = 3
    const val STATUS_MS = 500L
  }
}
