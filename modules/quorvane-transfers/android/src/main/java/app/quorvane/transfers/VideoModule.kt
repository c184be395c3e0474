package app.quorvane.transfers

import android.app.Activity
import android.content.Context
import android.net.Uri
import androidx.media3.common.AudioAttributes
import androidx.media3.common.C
import androidx.media3.common.MediaItem
import androidx.media3.common.MediaMetadata
import androidx.media3.common.MimeTypes
import androidx.media3.common.util.UnstableApi
import androidx.media3.datasource.okhttp.OkHttpDataSource
import androidx.media3.exoplayer.Renderer
import androidx.media3.exoplayer.audio.AudioCapabilities
import androidx.media3.exoplayer.audio.AudioOutputProvider
import androidx.media3.exoplayer.audio.AudioTrackAudioOutputProvider
import androidx.media3.exoplayer.audio.ForwardingAudioOutputProvider
import androidx.media3.exoplayer.mediacodec.MediaCodecSelector
import androidx.media3.exoplayer.mediacodec.MediaCodecUtil
import androidx.media3.exoplayer.source.DefaultMediaSourceFactory
import androidx.media3.exoplayer.source.MediaSource
import expo.modules.kotlin.exception.Exceptions
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import expo.modules.kotlin.records.Field
import expo.modules.kotlin.records.Record
import expo.modules.video.managers.VideoManager
import expo.modules.video.player.VideoPlayer
import java.net.URL
import kotlinx.coroutines.launch
import okhttp3.Interceptor
import okhttp3.OkHttpClient

class Stream : Record {
  @Field val uri: String = ""
  @Field val headers: Map<String, String> = emptyMap()
  @Field val isHls: Boolean = false
  @Field val title: String? = null
  @Field val artist: String? = null
  @Field val artwork: String? = null
}

/** What receivers decode, by the server's names. */
private val SOUND = mapOf("ac3" to C.ENCODING_AC3, "eac3" to C.ENCODING_E_AC3, "dts" to C.ENCODING_DTS)

/** Lets out undecoded only what this device can't decode and would else be silent. */
@androidx.annotation.OptIn(UnstableApi::class)
private class DecodedSound(context: Context) :
  ForwardingAudioOutputProvider(AudioTrackAudioOutputProvider.Builder(context).build()) {
  override fun getFormatSupport(asked: AudioOutputProvider.FormatConfig): AudioOutputProvider.FormatSupport {
    val format = asked.format
    val isDecoded = format.sampleMimeType != MimeTypes.AUDIO_RAW &&
      MediaCodecUtil.getDecoderInfosSoftMatch(MediaCodecSelector.DEFAULT, format, false, false).isNotEmpty()
    return if (isDecoded) AudioOutputProvider.FormatSupport.UNSUPPORTED else super.getFormatSupport(asked)
  }
}

/** What expo-video leaves out. */
@androidx.annotation.OptIn(UnstableApi::class)
class VideoModule : Module() {
  private val context: Context get() = appContext.reactContext ?: throw Exceptions.ReactContextLost()

  override fun definition() = ModuleDefinition {
    Name("QuorvaneVideo")
    // It would send a stream's headers to all servers that it leads to.
    Function("open") { player: VideoPlayer, stream: Stream ->
      val source = sourceOf(player.context, stream)
      // Its own calls wait there too, such as the place to begin at, which comes next.
      appContext.mainQueue.launch {
        player.player.setMediaSource(source)
        player.player.prepare()
      }
      Unit
    }
    Function("decodeSound") { player: VideoPlayer ->
      appContext.mainQueue.launch {
        val exo = player.player
        val output = DecodedSound(player.context)
        for (place in 0 until exo.rendererCount)
          if (exo.getRendererType(place) == C.TRACK_TYPE_AUDIO)
            exo.createMessage(exo.getRenderer(place))
              .setType(Renderer.MSG_SET_AUDIO_OUTPUT_PROVIDER).setPayload(output).send()
      }
      Unit
    }
    Function("receiverCodecs") {
      val receiver = AudioCapabilities.getCapabilities(context, AudioAttributes.DEFAULT, null)
      SOUND.filterValues { receiver.supportsEncoding(it) }.keys.toList()
    }
    OnActivityEntersForeground { seeWindow(appContext.currentActivity) }
  }

  private var window: Int? = null

  /** It opens the small window from the app's first one. Swept away while something goes on, that comes back as another. */
  private fun seeWindow(now: Activity?) {
    val before = window
    window = System.identityHashCode(now)
    if (before == null || before == window) return
    VideoManager.unregisterListener(VideoManager.pictureInPicture)
    VideoManager.onModuleCreated(appContext)
  }

  private fun sourceOf(context: Context, stream: Stream): MediaSource {
    val http = OkHttpDataSource.Factory(clientFor(URL(stream.uri), stream.headers))
      .setDefaultRequestProperties(stream.headers)
    return DefaultMediaSourceFactory(context).setDataSourceFactory(http).createMediaSource(itemOf(stream))
  }

  private fun itemOf(stream: Stream): MediaItem {
    val facts = MediaMetadata.Builder()
      .setTitle(stream.title)
      .setArtist(stream.artist)
      .setArtworkUri(stream.artwork?.let(Uri::parse))
      .build()
    val item = MediaItem.Builder().setUri(stream.uri).setMediaMetadata(facts)
    return (if (stream.isHls) item.setMimeType(MimeTypes.APPLICATION_M3U8) else item).build()
  }

  /** Such an interceptor sees each request as it leaves: after a redirect, and for the parts of a playlist. */
  private fun clientFor(home: URL, headers: Map<String, String>): OkHttpClient =
    OkHttpClient.Builder().addNetworkInterceptor(Interceptor { chain ->
      val asked = chain.request()
      val kept = headersFor(asked.url.toUrl(), home, headers)
      val request = asked.newBuilder()
      for (name in headers.keys - kept.keys) request.removeHeader(name)
      chain.proceed(request.build())
    }).build()
}
