package app.quorvane.device

import android.Manifest
import android.content.ActivityNotFoundException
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
import java.io.IOException
import java.net.HttpURLConnection
import java.net.URL
import java.security.MessageDigest

private const val TELL_EVERY = 512 * 1024L

/** Lends the downloaded package to the system's installer. */
class UpdateFiles : FileProvider()

class QuorvaneUpdaterModule : Module() {
  private val context: Context get() = appContext.reactContext ?: throw Exceptions.ReactContextLost()

  override fun definition() = ModuleDefinition {
    Name("QuorvaneUpdater")
    Events("onProgress")
    Function("info") { info() }
    Function("canInstall") { Build.VERSION.SDK_INT < 26 || context.packageManager.canRequestPackageInstalls() }
    AsyncFunction("download") { url: String, sha256: String, size: Double, fileName: String, promise: Promise ->
      try {
        promise.resolve(download(url, sha256, size.toLong(), fileName))
      } catch (failure: Exception) {
        promise.reject("ERR_UPDATE", failure.message ?: "The update could not be downloaded.", failure)
      }
    }.runOnQueue(appContext.backgroundCoroutineScope)
    Function("openInstallSettings") { openInstallSettings() }
    Function("install") { path: String -> install(File(path)) }
  }

  /** A build for a store leaves the permission out, and then doesn't update itself. */
  private fun info(): Map<String, Any> {
    val own = context.packageManager.getPackageInfo(context.packageName, PackageManager.GET_PERMISSIONS)
    val mayInstall = own.requestedPermissions?.contains(Manifest.permission.REQUEST_INSTALL_PACKAGES) ?: false
    return mapOf("selfUpdate" to mayInstall, "versionCode" to own.versionCode, "versionName" to (own.versionName ?: ""))
  }

  private fun download(url: String, sha256: String, size: Long, fileName: String): String {
    val folder = File(context.cacheDir, "updates")
    folder.deleteRecursively()
    folder.mkdirs()
    val file = File(folder, File(fileName).name)
    val digest = MessageDigest.getInstance("SHA-256")
    var done = 0L
    val connection = URL(url).openConnection() as HttpURLConnection
    connection.connectTimeout = 15_000
    connection.readTimeout = 30_000
    if (connection.responseCode != 200) throw IOException("The update server answered ${connection.responseCode}.")
    connection.inputStream.use { from ->
      file.outputStream().use { to ->
        val block = ByteArray(64 * 1024)
        while (true) {
          val count = from.read(block)
          if (count < 0) break
          if (done / TELL_EVERY != (done + count) / TELL_EVERY) tell(done + count, size)
          done += count
          if (done > size) throw IOException("The update is larger than announced.")
          digest.update(block, 0, count)
          to.write(block, 0, count)
        }
      }
    }
    val found = digest.digest().joinToString("") { "%02x".format(it) }
    if (done != size || found != sha256) throw IOException("The update arrived damaged.")
    // The system checks the signature of an update, but would take a stranger's package as a new app.
    val offered = context.packageManager.getPackageArchiveInfo(file.path, 0)
    if (offered?.packageName != context.packageName) throw IOException("This update is for another app.")
    tell(done, size)
    return file.path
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
    } catch (missing: ActivityNotFoundException) {
      false
    }

  private fun install(file: File) {
    val address = FileProvider.getUriForFile(context, "${context.packageName}.updates", file)
    val request = Intent(Intent.ACTION_VIEW)
      .setDataAndType(address, "application/vnd.android.package-archive")
      .addFlags(Intent.FLAG_GRANT_READ_URI_PERMISSION)
    if (!open(request)) throw IOException("This device has no installer for packages.")
  }
}
