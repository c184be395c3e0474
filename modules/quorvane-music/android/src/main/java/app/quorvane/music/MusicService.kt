package app.quorvane.music

import android.app.PendingIntent
import android.content.Intent
import androidx.media3.common.util.UnstableApi
import androidx.media3.session.MediaSession
import androidx.media3.session.MediaSessionService

/**
 * Keeps the app alive while music plays. Media3 makes the notification, and takes the service into the foreground and
 * out of it (10 minutes after a pause).
 */
@androidx.annotation.OptIn(UnstableApi::class)
class MusicService : MediaSessionService() {
  private var session: MediaSession? = null

  override fun onCreate() {
    super.onCreate()
    val open = packageManager.getLaunchIntentForPackage(packageName)?.let {
      PendingIntent.getActivity(this, 0, it, PendingIntent.FLAG_IMMUTABLE or PendingIntent.FLAG_UPDATE_CURRENT)
    }
    val music = Music.of(applicationContext)
    val builder = MediaSession.Builder(this, music.remote).setId("music")
    if (open != null) builder.setSessionActivity(open)
    val made = builder.build()
    session = made
    music.session = made
    // Without this the notification appears only once another app asks for the session.
    addSession(made)
  }

  override fun onGetSession(controllerInfo: MediaSession.ControllerInfo): MediaSession? = session

  /** Swiped away: nobody is left to choose the next song. */
  override fun onTaskRemoved(rootIntent: Intent?) = pauseAllPlayersAndStopSelf()

  override fun onDestroy() {
    Music.of(applicationContext).session = null
    session?.release()
    session = null
    super.onDestroy()
  }
}
