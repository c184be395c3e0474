package app.quorvane.device

import android.content.Intent
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** Text that another app shares with this one. */
class QuorvaneShareModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("QuorvaneShare")
    Events("onShare")
    Function("takeInitialShare") { appContext.currentActivity?.intent?.let { take(it) } }
    OnNewIntent { intent -> take(intent)?.let { sendEvent("onShare", mapOf("text" to it)) } }
  }

  /** Only once: an account that is switched to later must not get it again. */
  private fun take(intent: Intent): String? {
    // Opened from the list of recent apps, an ended app gets its old intent once more.
    val isOld = intent.flags and Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY != 0
    if (isOld || intent.action != Intent.ACTION_SEND) return null
    // Some apps share it with its looks.
    val text = intent.getCharSequenceExtra(Intent.EXTRA_TEXT)?.toString()
    intent.removeExtra(Intent.EXTRA_TEXT)
    return text
  }
}
