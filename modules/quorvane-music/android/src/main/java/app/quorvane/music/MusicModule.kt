package app.quorvane.music

import android.os.Handler
import android.os.Looper
import expo.modules.kotlin.Promise
import expo.modules.kotlin.exception.Exceptions
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import expo.modules.kotlin.records.Field
import expo.modules.kotlin.records.Record

class Track : Record {
  @Field val uri: String = ""
  @Field val startAt: Double = 0.0
}

class Place : Record {
  @Field val player: Int = 0
  @Field val seconds: Double = 0.0
}

class LockScreenSong : Record {
  @Field val player: Int = 0
  @Field val buttons: String = ""
  @Field val title: String = ""
  @Field val artist: String? = null
  @Field val album: String? = null
  @Field val artwork: String? = null
  @Field val offset: Double = 0.0
  @Field val duration: Double = 0.0
}

/** src/platform/music.ts says what each call means. */
class MusicModule : Module() {
  private val main = Handler(Looper.getMainLooper())

  /** Players belong to the main thread; calls keep their order. */
  private fun onMain(act: Music.() -> Unit) {
    val context = appContext.reactContext?.applicationContext ?: throw Exceptions.ReactContextLost()
    main.post { Music.of(context).act() }
  }

  override fun definition() = ModuleDefinition {
    Name("QuorvaneMusic")
    Events("status", "track", "failed", "button")

    OnCreate { Music.tell = { event, facts -> sendEvent(event, facts) } }
    OnDestroy { main.post { Music.endAll() } }

    Function("add") { player: Int, track: Track -> onMain { deck(player).add(track.uri, track.startAt) } }
    Function("removeAt") { player: Int, index: Int -> onMain { deck(player).player.removeMediaItem(index) } }
    Function("clear") { player: Int -> onMain { deck(player).clear() } }
    Function("play") { player: Int -> onMain { play(player) } }
    Function("pause") { player: Int -> onMain { pause(player) } }
    Function("next") { player: Int -> onMain { deck(player).player.seekToNextMediaItem() } }
    AsyncFunction("seekTo") { to: Place, promise: Promise ->
      onMain {
        deck(to.player).seekTo(to.seconds)
        promise.resolve(null)
      }
    }
    Function("setRate") { player: Int, rate: Double -> onMain { deck(player).setRate(rate.toFloat()) } }
    Function("setVolume") { player: Int, volume: Double -> onMain { deck(player).player.volume = volume.toFloat() } }
    Function("status") { player: Int -> Music.statusOf(player) }
    Function("showLockScreen") { song: LockScreenSong -> onMain { show(song) } }
    Function("hideLockScreen") { onMain { hide() } }
  }
}
