package app.quorvane.device

import android.content.Context
import android.os.PowerManager
import com.facebook.react.bridge.Arguments
import com.facebook.react.bridge.LifecycleEventListener
import com.facebook.react.bridge.ReactContext
import com.facebook.react.common.LifecycleState
import com.facebook.react.jstasks.HeadlessJsTaskConfig
import com.facebook.react.jstasks.HeadlessJsTaskContext
import com.facebook.react.uimanager.UIManagerHelper
import com.facebook.react.uimanager.common.UIManagerType

/**
 * React Native stops JavaScript's timers and all drawing when the activity pauses: in the small window too, and
 * behind a dark screen. While this is on, both go on. Everything here runs on the main thread.
 */
class KeepRunning(private val react: ReactContext) {
  private var task: Int? = null
  private val awake = (react.getSystemService(Context.POWER_SERVICE) as PowerManager)
    .newWakeLock(PowerManager.PARTIAL_WAKE_LOCK, "quorvane:running")
    .apply { setReferenceCounted(false) }

  fun set(on: Boolean) {
    if (on == (task != null)) return
    val tasks = HeadlessJsTaskContext.getInstance(react)
    if (on) {
      // Timers run while such a task does. JavaScript must have registered it: it ends at once otherwise.
      task = tasks.startTask(HeadlessJsTaskConfig("QuorvaneKeepRunning", Arguments.createMap(), 0, true))
      awake.acquire()
    } else {
      task?.let { tasks.finishTask(it) }
      task = null
      awake.release()
    }
    draw()
  }

  /**
   * To be called after each pause of the activity, which stops the drawing anew, and each change of the small window.
   * There it has to rest: expo-video hides React's page meanwhile, and brings it back only if its own view is still as
   * it was at the beginning.
   */
  fun draw() {
    if (react.lifecycleState == LifecycleState.RESUMED) return
    val surface = UIManagerHelper.getUIManager(react, UIManagerType.FABRIC) as? LifecycleEventListener
    val isSmall = react.currentActivity?.isInPictureInPictureMode ?: false
    if (task != null && !isSmall) surface?.onHostResume() else surface?.onHostPause()
  }
}
