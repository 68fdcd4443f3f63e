import type { VideoFill } from '../../../fills/fill.ts'
import { clipFilmstrip, clipWaveform } from '../../../services/transcode/clipStrips.ts'
import { localPathOf } from '../../../services/transcode/videoPosterStills.ts'
import { addressOf, mediaKey, useFound } from '../fills/mediaOfFill.tsx'

async function probeClip(path: string | null) {
  try {
    return path ? await globalThis.desktopAPI?.ffmpeg.probe(path) : undefined
  } catch (error) {
    console.warn('[ClipInspector] ffprobe failed for', path, error)
    return undefined
  }
}

/** What can be learnt of a clip, each as soon as it is known. Without a probe, whether it has sound stays open. */
export function useClipFacts(video: VideoFill) {
  const url = useFound(mediaKey(video), () => addressOf(video))
  const path = url ? localPathOf(url) : null
  const probe = useFound(`probe ${path}`, () => probeClip(path))
  const probed = probe && path
  const filmstripSrc = useFound(`strip ${probed}`, async () => (probed ? clipFilmstrip(probed, probe) : undefined))
  const waveformSrc = useFound(`wave ${probed}`, async () =>
    probed && probe.hasAudio ? clipWaveform(probed, probe) : undefined,
  )
  return {
    url,
    duration: probe?.duration ?? 0,
    fps: probe?.fps || 30,
    hasAudio: probe?.hasAudio,
    filmstripSrc,
    waveformSrc,
  }
}
