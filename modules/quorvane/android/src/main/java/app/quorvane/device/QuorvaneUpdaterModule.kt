package app.quorvane.device

import android.Manifest
import android.content.Context
import android.content.Intent
import android.content.pm.PackageManager
import android.net.Uri
import android.os.Build
import android.provider.Settings
import androidx.core.content.FileProvider
import expo.modules.kotlin.Promise
import expo.modules.kotlin.exception.Exceptions
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.io.File

/** Lends the downloaded package to the system's installer. */
class UpdateFiles : FileProvider()

class QuorvaneUpdaterModule : Module() {
  private val context: Context get() = appContext.reactContext ?: throw Exceptions.ReactContextLost()
  private val packages: NewPackages get() = NewPackages(File(context.cacheDir, "updates"), ::tell)

  override fun definition() = ModuleDefinition {
    Name("QuorvaneUpdater")
    Events("onProgress")
    Function("info") { info() }
    Function("canInstall") { Build.VERSION.SDK_INT < 26 || context.packageManager.canRequestPackageInstalls() }
    AsyncFunction("download") { url: String, sha256: String, size: Double, fileName: String, promise: Promise ->
      try {
        promise.resolve(download(url, sha256, size.toLong(), fileName))
      } catch (failure: Exception) {
        promise.reject("ERR_UPDATE", (failure as? Refusal)?.message ?: "The update could not be downloaded.", failure)
      }
    }.runOnQueue(appContext.backgroundCoroutineScope)
    Function("openInstallSettings") { openInstallSettings() }
    Function("install") { path: String -> install(File(path)) }
  }

  /** A build for a store leaves the permission out, and then doesn't update itself. */
  private fun info(): Map<String, Any> {
    val own = context.packageManager.getPackageInfo(context.packageName, PackageManager.GET_PERMISSIONS)
    val mayInstall = own.requestedPermissions?.contains(Manifest.permission.REQUEST_INSTALL_PACKAGES) ?: false
    packages.forgetBefore(own.lastUpdateTime)
    return mapOf("selfUpdate" to mayInstall, "versionCode" to own.versionCode, "versionName" to (own.versionName ?: ""))
  }

  private fun download(url: String, sha256: String, size: Long, fileName: String): String {
    val file = packages.load(url, sha256, size, fileName)
    try {
      checkSender(file)
    } catch (refusal: Refusal) {
      file.delete()
      throw refusal
    }
    return file.path
  }

  /**
   * The system refuses an update with another signature too, but only says "App not installed" then. A package of another
   * name it would take as a new app.
   */
  @Suppress("DEPRECATION")
  private fun checkSender(file: File) {
    val system = context.packageManager
    // Android can't read a package that wants a newer one.
    val offered = system.getPackageArchiveInfo(file.path, PackageManager.GET_SIGNATURES)
      ?: throw Refusal("This update needs a newer version of Android.")
    val own = system.getPackageInfo(context.packageName, PackageManager.GET_SIGNATURES)
    if (offered.packageName != own.packageName) throw Refusal("This update is for another app.")
    // Some versions of Android don't tell those of a file. The installer knows them.
    val signatures = offered.signatures?.toSet().orEmpty()
    if (signatures.isNotEmpty() && signatures != own.signatures?.toSet())
      throw Refusal("This update was signed by someone else. Remove the app and install it anew.")
  }

  private fun tell(done: Long, total: Long) =
    sendEvent("onProgress", mapOf("done" to done.toDouble(), "total" to total.toDouble()))

  /** Many TVs lack the page of the single app. */
  private fun openInstallSettings(): String {
    val own = Uri.parse("package:${context.packageName}")
    val pages = listOf(
      "app" to Intent(Settings.ACTION_MANAGE_UNKNOWN_APP_SOURCES, own),
      "list" to Intent(Settings.ACTION_MANAGE_UNKNOWN_APP_SOURCES),
      "settings" to Intent(Settings.ACTION_SETTINGS)
    )
    return pages.firstOrNull { (_, page) -> open(page) }?.first ?: "none"
  }

  private fun open(page: Intent): Boolean =
    try {
      context.startActivity(page.addFlags(Intent.FLAG_ACTIVITY_NEW_TASK))
      true
    } catch (unavailable: RuntimeException) {
      // It is missing, or the maker of the TV keeps it to themselves.
      false
    }

  /** False on a device without an installer. */
  private fun install(file: File): Boolean {
    val address = FileProvider.getUriForFile(context, "${context.packageName}.updates", file)
    val request = Intent(Intent.ACTION_VIEW)
      .setDataAndType(address, "application/vnd.android.package-archive")
      .addFlags(Intent.FLAG_GRANT_READ_URI_PERMISSION)
    return open(request)
  }
}
