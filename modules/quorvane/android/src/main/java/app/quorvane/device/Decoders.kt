package app.quorvane.device

import android.content.Context
import android.hardware.display.DisplayManager
import android.media.MediaCodecInfo
import android.media.MediaCodecList
import android.os.Build
import android.view.Display

private val TYPES = mapOf(
  "h264" to "video/avc",
  "hevc" to "video/hevc",
  "vp9" to "video/x-vnd.on2.vp9",
  "av1" to "video/av01",
  "dolbyVision" to "video/dolby-vision",
  "flac" to "audio/flac",
  "opus" to "audio/opus",
  "alac" to "audio/alac",
  "ac3" to "audio/ac3",
  "eac3" to "audio/eac3"
)

// Android gives each level a bit of its own, lowest first; HEVC has two for each, main and high tier.
private val H264_LEVELS = intArrayOf(10, 9, 11, 12, 13, 20, 21, 22, 30, 31, 32, 40, 41, 42, 50, 51, 52, 60, 61, 62)
private val HEVC_LEVELS = intArrayOf(30, 60, 63, 90, 93, 120, 123, 150, 153, 156, 180, 183, 186)

/** The profiles "Main 10", "Main 10 HDR10" and "Main 10 HDR10+": the same bits for HEVC and AV1. */
private const val TEN_BIT = 0x3002
private val SOFTWARE =
  Regex("^(omx\\.(google|ffmpeg)|c2\\.(android|google))\\.|\\.sw\\.|hevcswvdec", RegexOption.IGNORE_CASE)
private val HDR = mapOf(1 to "dolbyVision", 2 to "hdr10", 3 to "hlg", 4 to "hdr10Plus")

/** What this device plays, in the form that src/playback/nativeBridge.ts reads. */
fun decoderReport(context: Context): Map<String, Any> {
  val decoders = MediaCodecList(MediaCodecList.REGULAR_CODECS).codecInfos.filter { !it.isEncoder }
  val report = mutableMapOf<String, Any>("hdr" to runCatching { hdrFormats(context) }.getOrDefault(emptyList()))
  for ((codec, type) in TYPES) {
    val able = decoders.filter { decoder -> decoder.supportedTypes.any { it.equals(type, ignoreCase = true) } }
    if (able.isNotEmpty()) report[codec] = describe(codec, type, able)
  }
  return report
}

private fun describe(codec: String, type: String, decoders: List<MediaCodecInfo>): Map<String, Any> {
  val (hardware, software) = decoders.partition { isHardware(it) }
  // Where the chip decodes, only what it can do counts: software is too slow for a film.
  val abilities = hardware.ifEmpty { software }.mapNotNull { decoder ->
    // By the name that the decoder gives it: another one is refused. On some devices one of many is broken.
    val name = decoder.supportedTypes.first { it.equals(type, ignoreCase = true) }
    runCatching { decoder.getCapabilitiesForType(name) }.getOrNull()
  }
  val levels = abilities.flatMap { it.profileLevels.asList() }
  val sizes = abilities.mapNotNull { it.videoCapabilities }
  return mapOf(
    "hardware" to hardware.isNotEmpty(),
    "software" to software.isNotEmpty(),
    "maxLevel" to levels.fold(0) { most, it -> maxOf(most, levelOf(codec, it.level)) },
    "tenBit" to levels.any { (codec == "hevc" || codec == "av1") && it.profile and TEN_BIT != 0 },
    "maxWidth" to sizes.fold(0) { most, it -> maxOf(most, it.supportedWidths.upper) },
    "maxHeight" to sizes.fold(0) { most, it -> maxOf(most, it.supportedHeights.upper) }
  )
}

/** In the server's numbering: 51 for H.264 level 5.1, 153 for HEVC level 5.1. */
private fun levelOf(codec: String, level: Int): Int {
  val bit = Integer.numberOfTrailingZeros(Integer.highestOneBit(level))
  return when (codec) {
    "h264" -> H264_LEVELS.getOrElse(bit) { 0 }
    "hevc" -> HEVC_LEVELS.getOrElse(bit / 2) { 0 }
    else -> 0
  }
}

private fun isHardware(decoder: MediaCodecInfo): Boolean =
  if (Build.VERSION.SDK_INT >= 29) decoder.isHardwareAccelerated
  else !SOFTWARE.containsMatchIn(decoder.name)

private fun hdrFormats(context: Context): List<String> {
  val displays = context.getSystemService(Context.DISPLAY_SERVICE) as DisplayManager
  val types = displays.getDisplay(Display.DEFAULT_DISPLAY)?.hdrCapabilities?.supportedHdrTypes ?: return emptyList()
  return types.toList().mapNotNull { HDR[it] }
}
