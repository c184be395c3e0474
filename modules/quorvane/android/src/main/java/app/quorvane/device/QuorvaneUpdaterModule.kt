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
import java.io.InputStream
import java.io.OutputStream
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
    val file = File(folder, File(fileName).name)
    // It is here already when the user had to allow installing first.
    if (file.length() == size && file.inputStream().use { copy(it, null, size) } == sha256) return file.path
    folder.deleteRecursively()
    folder.mkdirs()
    val connection = URL(url).openConnection() as HttpURLConnection
    connection.connectTimeout = 15_000
    connection.readTimeout = 30_000
    try {
      if (connection.responseCode != 200) throw IOException("The update server answered ${connection.responseCode}.")
      val found = connection.inputStream.use { from -> file.outputStream().use { copy(from, it, size) } }
      if (file.length() != size || found != sha256) throw IOException("The update arrived damaged.")
      checkSender(file)
    } catch (failure: IOException) {
      file.delete()
      throw failure
    } finally {
      connection.disconnect()
    }
    return file.path
  }

  /** Answers the digest of all that came. */
  private fun copy(from: InputStream, to: OutputStream?, size: Long): String {
    val digest = MessageDigest.getInstance("SHA-256")
    val block = ByteArray(64 * 1024)
    var done = 0L
    while (true) {
      val count = from.read(block)
      if (count < 0) break
      if (to != null && done / TELL_EVERY != (done + count) / TELL_EVERY) tell(done + count, size)
      done += count
      if (done > size) throw IOException("The update is larger than announced.")
      digest.update(block, 0, count)
      to?.write(block, 0, count)
    }
    tell(done, size)
    return digest.digest().joinToString("") { "%02x".format(it) }
  }

  /**
   * The system refuses an update with another signature too, but only says "App not installed" then. A package of another
   * name it would take as a new app.
   */
  @Suppress("DEPRECATION")
  private fun checkSender(file: File) {
    val packages = context.packageManager
    val offered = packages.getPackageArchiveInfo(file.path, PackageManager.GET_SIGNATURES)
    val own = packages.getPackageInfo(context.packageName, PackageManager.GET_SIGNATURES)
    if (offered?.packageName != own.packageName) throw IOException("This update is for another app.")
    // Some versions of Android don't tell those of a file. The installer knows them.
    val signatures = offered?.signatures?.toSet().orEmpty()
    if (signatures.isNotEmpty() && signatures != own.signatures?.toSet())
      throw IOException("This update was signed by someone else. Remove the app and install it anew.")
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
