package app.quorvane.device

import android.content.Context
import android.os.Build
import android.view.KeyEvent
import expo.modules.kotlin.AppContext
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import expo.modules.kotlin.viewevent.EventDispatcher
import expo.modules.kotlin.viewevent.getValue
import expo.modules.kotlin.views.ExpoView

class QuorvaneNativeModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("QuorvaneNative")
    View(HardwareKeysView::class) {
      Events("onHardwareKey")
      Prop("enabled") { view: HardwareKeysView, on: Boolean -> view.listens = on }
    }
  }
}

private val NAMES = mapOf(
  KeyEvent.KEYCODE_DPAD_LEFT to "ArrowLeft",
  KeyEvent.KEYCODE_DPAD_RIGHT to "ArrowRight",
  KeyEvent.KEYCODE_DPAD_UP to "ArrowUp",
  KeyEvent.KEYCODE_DPAD_DOWN to "ArrowDown",
  KeyEvent.KEYCODE_SPACE to " ",
  KeyEvent.KEYCODE_ENTER to "Enter",
  KeyEvent.KEYCODE_NUMPAD_ENTER to "Enter",
  KeyEvent.KEYCODE_ESCAPE to "Escape",
  KeyEvent.KEYCODE_DEL to "Backspace",
  KeyEvent.KEYCODE_FORWARD_DEL to "Delete",
  KeyEvent.KEYCODE_PAGE_UP to "PageUp",
  KeyEvent.KEYCODE_PAGE_DOWN to "PageDown",
  KeyEvent.KEYCODE_MOVE_HOME to "Home",
  KeyEvent.KEYCODE_MOVE_END to "End"
)

/**
 * Hears the keys that nothing else in its window wanted: a text field and a focused button keep theirs, and a dialog
 * is a window of its own. From Android 9 on.
 */
class HardwareKeysView(context: Context, appContext: AppContext) : ExpoView(context, appContext) {
  var listens = true
  private val onHardwareKey by EventDispatcher()

  init {
    if (Build.VERSION.SDK_INT >= 28) addOnUnhandledKeyEventListener { _, event -> hear(event) }
  }

  private fun hear(event: KeyEvent): Boolean {
    if (!listens || event.isCtrlPressed || event.isMetaPressed) return false
    val key = NAMES[event.keyCode] ?: event.unicodeChar.let { if (it > 32) it.toChar().toString() else return false }
    if (event.action == KeyEvent.ACTION_DOWN) {
      val (shift, alt, repeat) = listOf(event.isShiftPressed, event.isAltPressed, event.repeatCount > 0)
      onHardwareKey(mapOf("key" to key, "shift" to shift, "alt" to alt, "repeat" to repeat))
    }
    return true
  }

  /** React lays out the children. */
  override fun onLayout(changed: Boolean, l: Int, t: Int, r: Int, b: Int) = Unit
}
