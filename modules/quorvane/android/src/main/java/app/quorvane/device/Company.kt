package app.quorvane.device

import android.app.Notification
import android.app.NotificationChannel
import android.app.NotificationManager
import android.app.PendingIntent
import android.app.Service
import android.content.Context
import android.content.Intent
import android.os.Build
import android.os.IBinder

private const val ID = 7301
private const val CHANNEL = "together"
private const val TITLE = "Watching together"

/**
 * While nothing plays, Android freezes an app soon after it left the screen, and the others of a session would lose it in each
 * break. Not while this runs. It can begin only while the app is in front. Main thread only.
 */
class Company : Service() {
  override fun onBind(intent: Intent?): IBinder? = null

  override fun onStartCommand(intent: Intent?, flags: Int, startId: Int): Int {
    running = this
    // Refused, it ends with the next break.
    if (isWanted) runCatching { startForeground(ID, notice()) } else end()
    return START_NOT_STICKY
  }

  override fun onDestroy() {
    if (running === this) running = null
    super.onDestroy()
  }

  private fun end() {
    running = null
    stopForeground(STOP_FOREGROUND_REMOVE)
    stopSelf()
  }

  @Suppress("DEPRECATION")
  private fun notice(): Notification {
    if (Build.VERSION.SDK_INT >= 26)
      (getSystemService(Context.NOTIFICATION_SERVICE) as NotificationManager).createNotificationChannel(
        NotificationChannel(CHANNEL, TITLE, NotificationManager.IMPORTANCE_LOW)
      )
    val builder = if (Build.VERSION.SDK_INT >= 26) Notification.Builder(this, CHANNEL) else Notification.Builder(this)
    val open = packageManager.getLaunchIntentForPackage(packageName)
    if (open != null) builder.setContentIntent(PendingIntent.getActivity(this, 0, open, PendingIntent.FLAG_IMMUTABLE))
    return builder.setSmallIcon(android.R.drawable.ic_media_play).setContentTitle(TITLE).setOngoing(true).build()
  }

  companion object {
    private var running: Company? = null
    private var isWanted = false

    fun end() {
      isWanted = false
      running?.end()
    }

    fun begin(context: Context) {
      isWanted = true
      if (running != null) return
      try {
        context.startService(Intent(context, Company::class.java))
      } catch (notInFront: IllegalStateException) {
        // The session goes on as long as Android lets it.
      }
    }
  }
}
