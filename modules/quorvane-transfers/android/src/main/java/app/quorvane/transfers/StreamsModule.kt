package app.quorvane.transfers

import androidx.media3.common.util.UnstableApi
import androidx.media3.datasource.okhttp.OkHttpDataSource
import androidx.media3.exoplayer.source.DefaultMediaSourceFactory
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import expo.modules.video.player.VideoPlayer
import expo.modules.video.records.VideoSource
import java.net.URL
import kotlinx.coroutines.launch
import okhttp3.Interceptor
import okhttp3.OkHttpClient

/** Streams with headers. Opened by expo-video itself, they would send these to all servers that they lead to. */
@androidx.annotation.OptIn(UnstableApi::class)
class StreamsModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("QuorvaneStreams")
    Function("open") { player: VideoPlayer, source: VideoSource ->
      // Its own calls wait there too, such as the place to begin at, which comes next.
      appContext.mainQueue.launch { open(player, source) }
      Unit
    }
  }

  private fun open(player: VideoPlayer, source: VideoSource) {
    val headers = source.headers.orEmpty()
    val http = OkHttpDataSource.Factory(clientFor(URL(source.uri.toString()), headers)).setDefaultRequestProperties(headers)
    val sources = DefaultMediaSourceFactory(player.context).setDataSourceFactory(http)
    player.player.setMediaSource(sources.createMediaSource(source.toMediaItem(player.context)))
    player.player.prepare()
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
