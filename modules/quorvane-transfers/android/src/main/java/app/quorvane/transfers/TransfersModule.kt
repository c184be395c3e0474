package app.quorvane.transfers

import android.app.Notification
import android.app.NotificationChannel
import android.app.NotificationManager
import android.app.PendingIntent
import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import android.net.wifi.WifiManager
import android.os.Build
import android.os.Handler
import android.os.Looper
import expo.modules.kotlin.exception.Exceptions
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import expo.modules.kotlin.records.Field
import expo.modules.kotlin.records.Record
import java.io.File
import java.util.concurrent.ConcurrentHashMap

private const val CHANNEL = "downloads"

class Request : Record {
  @Field val id: String = ""
  @Field val url: String = ""
  @Field val headers: Map<String, String> = emptyMap()
}

class Button : Record {
  @Field val id: String = ""
  @Field val label: String = ""
}

class Notice : Record {
  @Field val title: String = ""
  @Field val text: String = ""
  @Field val progress: Double? = null
  @Field val buttons: List<Button> = emptyList()
}

/** Hears the buttons of the notice. */
class Unwanted : BroadcastReceiver() {
  override fun onReceive(context: Context, intent: Intent) = tell(intent.action ?: "")

  companion object {
    var tell: (id: String) -> Unit = {}
  }
}

/** src/platform/transfers.ts says what each call means. */
class TransfersModule : Module() {
  private val context: Context get() = appContext.reactContext?.applicationContext ?: throw Exceptions.ReactContextLost()
  private val main = Handler(Looper.getMainLooper())
  private val transfers = ConcurrentHashMap<String, Transfer>()

  override fun definition() = ModuleDefinition {
    Name("QuorvaneTransfers")
    Events("answered", "progress", "saved", "failed", "unwanted")

    OnCreate { Unwanted.tell = { sendEvent("unwanted", mapOf("id" to it)) } }
    OnDestroy {
      val left = transfers.values.toList()
      transfers.clear()
      Thread { for (transfer in left) transfer.close() }.start()
      if (left.isNotEmpty()) holdRadio()
      show(null)
    }

    Function("open") { request: Request ->
      val (id, url, headers) = Triple(request.id, request.url, request.headers)
      val transfer = Transfer(url, headers) { event, facts -> sendEvent(event, facts + ("id" to id)) }
      transfers[id] = transfer
      transfer.start()
      holdRadio()
    }
    Function("save") { id: String, path: String, at: Double ->
      transfers[id]?.save(Place(File(context.filesDir, path), at.toLong()))
    }
    // On a thread of its own: all async functions of all modules share the usual one.
    AsyncFunction("close") { id: String ->
      transfers.remove(id)?.close()
      holdRadio()
    }.runOnQueue(appContext.backgroundCoroutineScope)
    Function("setNotice") { notice: Notice? -> show(notice) }
  }

  /** Behind a dark screen Wi-Fi naps between two packets, and a film would take hours. Some TVs have none. */
  private val radio by lazy {
    (context.getSystemService(Context.WIFI_SERVICE) as? WifiManager)
      ?.createWifiLock(WifiManager.WIFI_MODE_FULL_HIGH_PERF, "quorvane:downloads")
      ?.apply { setReferenceCounted(false) }
  }
  @Synchronized private fun holdRadio() {
    if (transfers.isEmpty()) radio?.release() else radio?.acquire()
  }

  private fun show(notice: Notice?) {
    val shown = notice?.let { notificationOf(it) }
    val application = appContext.reactContext?.applicationContext ?: return
    main.post { KeepGoing.set(application, shown) }
  }

  @Suppress("DEPRECATION")
  private fun notificationOf(notice: Notice): Notification {
    if (Build.VERSION.SDK_INT >= 26)
      (context.getSystemService(Context.NOTIFICATION_SERVICE) as NotificationManager).createNotificationChannel(
        NotificationChannel(CHANNEL, "Downloads", NotificationManager.IMPORTANCE_LOW)
      )
    val builder = if (Build.VERSION.SDK_INT >= 26) Notification.Builder(context, CHANNEL) else Notification.Builder(context)
    val open = context.packageManager.getLaunchIntentForPackage(context.packageName)
    if (open != null) builder.setContentIntent(PendingIntent.getActivity(context, 0, open, PendingIntent.FLAG_IMMUTABLE))
    for (button in notice.buttons) {
      val pressed = Intent(context, Unwanted::class.java).setAction(button.id)
      builder.addAction(0, button.label, PendingIntent.getBroadcast(context, 0, pressed, PendingIntent.FLAG_IMMUTABLE))
    }
    return builder
      .setSmallIcon(android.R.drawable.stat_sys_download)
      .setContentTitle(notice.title)
      .setContentText(notice.text)
      .setProgress(100, ((notice.progress ?: 0.0) * 100).toInt(), notice.progress == null)
      .setOngoing(true)
      .setOnlyAlertOnce(true)
      .build()
  }
}
