package app.quorvane.device

import android.app.Application
import android.content.Context
import android.os.Handler
import android.os.Looper
import android.view.Choreographer
import android.view.KeyEvent
import com.facebook.react.internal.ChoreographerProvider
import com.facebook.react.modules.core.ReactChoreographer
import expo.modules.core.interfaces.ApplicationLifecycleListener
import expo.modules.core.interfaces.Package
import expo.modules.core.interfaces.ReactActivityHandler
import expo.modules.core.interfaces.ReactNativeHostHandler

/** Found by its name and its imports; it is registered nowhere. */
class QuorvanePackage : Package {
  override fun createApplicationLifecycleListeners(context: Context): List<ApplicationLifecycleListener> =
    listOf(object : ApplicationLifecycleListener {
      override fun onCreate(application: Application) = ReactChoreographer.initialize(SteadyFrames)
    })

  override fun createReactActivityHandlers(context: Context): List<ReactActivityHandler> = listOf(PageKeys)

  override fun createReactNativeHostHandlers(context: Context): List<ReactNativeHostHandler> = listOf(BrokenScript)
}

private const val END_AFTER_MS = 500L

/**
 * React is gone after an error of the script, and a black page would stay for good: Expo hands the error to its packages,
 * and none of them ends the app. The next start is a fresh one. Before that expo-updates gets a moment: where it brought
 * the script, it notes that it is a broken one.
 */
object BrokenScript : ReactNativeHostHandler {
  override fun onReactInstanceException(useDeveloperSupport: Boolean, exception: Exception) {
    // React catches what is thrown on some of its own threads.
    Handler(Looper.getMainLooper()).postDelayed({ throw exception }, END_AFTER_MS)
  }
}

/** An arrow that the activity takes for itself moves no focus. The keys of a dialog never come here. */
object PageKeys : ReactActivityHandler {
  @Volatile var areHeld = false
  /** React Native tells of no other held keys than the arrows and select. */
  @Volatile var tellLongPress: (key: String) -> Unit = {}

  private val arrows = KeyEvent.KEYCODE_DPAD_UP..KeyEvent.KEYCODE_DPAD_RIGHT
  private val winding = mapOf(
    KeyEvent.KEYCODE_MEDIA_REWIND to "rewind",
    KeyEvent.KEYCODE_MEDIA_FAST_FORWARD to "fastForward",
  )

  override fun onKeyDown(keyCode: Int, event: KeyEvent?): Boolean {
    if (event?.repeatCount == 1) winding[keyCode]?.let(tellLongPress)
    return areHeld && keyCode in arrows
  }
}

private const val TICK_MS = 50L

/**
 * React Native takes its timers' clock from the display's frames, and some makers (Samsung) stop the frames of an app
 * that isn't in front. An ordinary clock ticks in their place then. Elsewhere it saves power: React Native wants every
 * frame, 60 and more a second, and behind a dark screen nobody sees them.
 */
object SteadyFrames : ChoreographerProvider {
  @Volatile var isInFront = true

  override fun getChoreographer() = object : ChoreographerProvider.Choreographer {
    private val frames = Choreographer.getInstance()
    private val clock = Handler(Looper.getMainLooper())
    private var waiting: Choreographer.FrameCallback? = null
    private val frame = Choreographer.FrameCallback { tick(it) }
    private val late = Runnable { tick(System.nanoTime()) }

    private fun tick(time: Long) {
      take()?.doFrame(time)
    }

    /** Other threads ask for frames, too: one that is lost here would be the last one. */
    @Synchronized private fun take() = waiting.also { stop() }

    private fun stop() {
      waiting = null
      frames.removeFrameCallback(frame)
      clock.removeCallbacks(late)
    }

    @Synchronized override fun postFrameCallback(callback: Choreographer.FrameCallback) {
      waiting = callback
      if (isInFront) frames.postFrameCallback(frame)
      clock.postDelayed(late, TICK_MS)
    }

    @Synchronized override fun removeFrameCallback(callback: Choreographer.FrameCallback) = stop()
  }
}
