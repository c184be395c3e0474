package app.quorvane.transfers

import android.app.Notification
import android.app.Service
import android.app.job.JobInfo
import android.app.job.JobParameters
import android.app.job.JobScheduler
import android.app.job.JobService
import android.content.ComponentName
import android.content.Context
import android.content.Intent
import android.net.NetworkCapabilities
import android.net.NetworkRequest
import android.os.Build
import android.os.IBinder
import androidx.annotation.RequiresApi

private const val ID = 7201

/**
 * While there is a notice, Android lets the app go on when it isn't in front: as a job from Android 14 on, with a service
 * before. Both can begin only while it is in front, so one of them stays for all files. Main thread only.
 */
object KeepGoing {
  interface Host {
    fun show(notice: Notification)
    fun end()
  }

  private var notice: Notification? = null
  /** A service must show one as soon as it starts, even when there is nothing to go on for any more. */
  var last: Notification? = null
    private set
  private var host: Host? = null
  private var isAsked = false

  fun set(context: Context, next: Notification?) {
    notice = next
    last = next ?: last
    val running = host
    when {
      next == null -> {
        host = null
        isAsked = false
        running?.end()
      }
      running != null -> running.show(next)
      !isAsked -> isAsked = ask(context)
    }
  }

  /** False when it isn't in front: the next notice asks again. */
  private fun ask(context: Context): Boolean =
    try {
      val service = Intent(context, TransferService::class.java)
      if (Build.VERSION.SDK_INT >= 34) askForJob(context)
      else if (Build.VERSION.SDK_INT >= 26) context.startForegroundService(service) != null
      else context.startService(service) != null
    } catch (notInFront: IllegalStateException) {
      false
    }

  @RequiresApi(34)
  private fun askForJob(context: Context): Boolean {
    // Without the last call no network behind a VPN would do.
    val network = NetworkRequest.Builder()
      .addCapability(NetworkCapabilities.NET_CAPABILITY_INTERNET)
      .removeCapability(NetworkCapabilities.NET_CAPABILITY_NOT_VPN)
      .build()
    val job = JobInfo.Builder(ID, ComponentName(context, TransferJob::class.java))
      .setUserInitiated(true)
      .setRequiredNetwork(network)
      .build()
    val jobs = context.getSystemService(Context.JOB_SCHEDULER_SERVICE) as JobScheduler
    return jobs.schedule(job) == JobScheduler.RESULT_SUCCESS
  }

  /** False when there is nothing to go on for: the work is done, or the app was ended meanwhile. */
  fun begins(by: Host): Boolean {
    val shown = notice ?: return false
    host = by
    by.show(shown)
    return true
  }

  /** Without a network, say. Android calls again. */
  fun stops() {
    host = null
  }
}

@RequiresApi(34)
class TransferJob : JobService() {
  override fun onStartJob(params: JobParameters): Boolean =
    KeepGoing.begins(object : KeepGoing.Host {
      override fun show(notice: Notification) =
        setNotification(params, ID, notice, JOB_END_NOTIFICATION_POLICY_REMOVE)
      override fun end() = jobFinished(params, false)
    })

  override fun onStopJob(params: JobParameters): Boolean {
    KeepGoing.stops()
    return params.stopReason != JobParameters.STOP_REASON_USER
  }
}

class TransferService : Service(), KeepGoing.Host {
  override fun onBind(intent: Intent?): IBinder? = null
  override fun onStartCommand(intent: Intent?, flags: Int, startId: Int): Int {
    KeepGoing.last?.let { show(it) }
    if (!KeepGoing.begins(this)) end()
    return START_NOT_STICKY
  }
  override fun show(notice: Notification) = startForeground(ID, notice)
  override fun end() {
    stopForeground(STOP_FOREGROUND_REMOVE)
    stopSelf()
  }
}
