package app.quorvane.device

import android.app.PictureInPictureParams
import android.content.BroadcastReceiver
import android.content.Context
import android.content.Intent
import android.content.IntentFilter
import android.content.pm.PackageManager
import android.media.AudioManager
import android.os.Build
import android.os.Handler
import android.os.Looper
import android.webkit.WebView
import androidx.activity.ComponentActivity
import androidx.core.app.PictureInPictureModeChangedInfo
import androidx.core.util.Consumer
import androidx.lifecycle.Lifecycle
import com.facebook.react.bridge.ReactContext
import expo.modules.kotlin.exception.Exceptions
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.io.File
import java.io.FileInputStream
import java.io.IOException

class QuorvaneAndroidModule : Module() {
  private val context: Context get() = appContext.reactContext ?: throw Exceptions.ReactContextLost()
  private val main = Handler(Looper.getMainLooper())

  override fun definition() = ModuleDefinition {
    Name("QuorvaneAndroid")
    Events("onWindowClosed", "onHeadphonesOut", "onLongPress")
    OnCreate { PageKeys.tellLongPress = { sendEvent("onLongPress", mapOf("key" to it)) } }

    Function("decoders") { decoderReport(context) }
    /** In bytes. A player's buffers lie in there, beside all else. */
    Function("heapLimit") { Runtime.getRuntime().maxMemory().toDouble() }

    /** Paths below the app's files. What another call moves over a file would first delete that. */
    AsyncFunction("replaceFile") { from: String, to: String ->
      val fresh = File(context.filesDir, from)
      // Else a TV that loses its power may keep the new name and not what is in the file.
      FileInputStream(fresh).use { it.fd.sync() }
      if (!fresh.renameTo(File(context.filesDir, to))) throw IOException("The file could not be replaced.")
    }.runOnQueue(appContext.backgroundCoroutineScope)

    /** Many TVs have none. Made all the same, a web page ends the app. */
    Function("hasWebView") {
      if (Build.VERSION.SDK_INT >= 26) WebView.getCurrentWebViewPackage() != null
      else context.packageManager.hasSystemFeature(PackageManager.FEATURE_WEBVIEW)
    }

    Function("isInTouchMode") { appContext.currentActivity?.window?.decorView?.isInTouchMode ?: true }

    Function("setPageKeysHeld") { held: Boolean -> PageKeys.areHeld = held }

    Function("keepRunning") { on: Boolean -> main.post { keepRunning(on) } }
    Function("stayForOthers") { on: Boolean ->
      val application = context.applicationContext
      main.post { if (on) Company.begin(application) else Company.end() }
    }
    OnActivityEntersBackground {
      SteadyFrames.isInFront = false
      main.post { running?.draw() }
    }
    OnActivityEntersForeground {
      SteadyFrames.isInFront = true
      watch(appContext.currentActivity as? ComponentActivity)
    }

    // Swiped away during a download the app lives on, and with it the player.
    OnActivityDestroys { if (appContext.currentActivity?.isFinishing == true) sendEvent("onWindowClosed") }

    Function("setAutoPictureInPicture") { on: Boolean -> goesSmall = on }
    OnUserLeavesActivity { if (goesSmall) enterSmallWindow() }

    OnStartObserving("onHeadphonesOut") { hearHeadphones(context.applicationContext) }
    OnStopObserving("onHeadphonesOut") { hearHeadphones(null) }
    OnDestroy {
      PageKeys.areHeld = false
      PageKeys.tellLongPress = {}
      hearHeadphones(null)
      main.post {
        running?.set(false)
        Company.end()
        watch(null)
      }
    }
  }

  private var running: KeepRunning? = null
  private fun keepRunning(on: Boolean) {
    val react = appContext.reactContext as? ReactContext ?: return
    val own = running ?: KeepRunning(react).also { running = it }
    own.set(on)
  }

  // The small window

  private var goesSmall = false

  /** From Android 12 on the system does it, as expo-video tells it to. */
  private fun enterSmallWindow() {
    if (Build.VERSION.SDK_INT < 26 || Build.VERSION.SDK_INT > 30) return
    if (!context.packageManager.hasSystemFeature(PackageManager.FEATURE_PICTURE_IN_PICTURE)) return
    // Some devices refuse by an error.
    runCatching { appContext.currentActivity?.enterPictureInPictureMode(PictureInPictureParams.Builder().build()) }
  }

  private var activity: ComponentActivity? = null
  private val smallWindow = Consumer<PictureInPictureModeChangedInfo> { change ->
    running?.draw()
    // Opened again, the activity is already on its way to the front. Closed, it was stopped.
    val isShown = activity?.lifecycle?.currentState?.isAtLeast(Lifecycle.State.STARTED) ?: false
    if (!change.isInPictureInPictureMode && !isShown) sendEvent("onWindowClosed")
  }
  private fun watch(next: ComponentActivity?) {
    if (next === activity) return
    activity?.removeOnPictureInPictureModeChangedListener(smallWindow)
    activity = next
    next?.addOnPictureInPictureModeChangedListener(smallWindow)
  }

  // Headphones

  private val headphones = object : BroadcastReceiver() {
    override fun onReceive(context: Context, intent: Intent) = sendEvent("onHeadphonesOut")
  }
  private var heardAt: Context? = null
  private fun hearHeadphones(at: Context?) {
    heardAt?.unregisterReceiver(headphones)
    heardAt = at
    at?.registerReceiver(headphones, IntentFilter(AudioManager.ACTION_AUDIO_BECOMING_NOISY))
  }
}
