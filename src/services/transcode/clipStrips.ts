import type { VideoProbe } from '../../../bridge/areas/media.ts'
import { fingerprintOf } from '../../model/contentFingerprints.ts'
import { stillsFolder } from './videoPosterStills.ts'

const [frameCount, frameHeight] = [12, 108]

async function picture(
  clipPath: string,
  { size, duration }: VideoProbe,
  ending: string,
  make: (path: string) => Promise<unknown>,
) {
  const { fs, asset } = globalThis.desktopAPI!
  const path = `${await stillsFolder()}/${fingerprintOf([clipPath, size, duration])}.${ending}`
  if (!(await fs.exists(path))) await make(path)
  return asset.toProtocolUrl(path)
}

/** The address of a row of frames from all over a clip. */
export function clipFilmstrip(clipPath: string, probe: VideoProbe): Promise<string> {
  const frameWidth = 2 * Math.round((frameHeight * probe.width) / probe.height / 2)
  return picture(clipPath, probe, 'strip.jpg', (path) =>
    globalThis.desktopAPI!.ffmpeg.filmstrip(clipPath, path, probe.duration, frameCount, frameWidth, frameHeight),
  )
}

/** The address of a picture of its sound. */
export const clipWaveform = (clipPath: string, probe: VideoProbe): Promise<string> =>
  picture(clipPath, probe, 'wave.png', (path) =>
    globalThis.desktopAPI!.ffmpeg.waveform(clipPath, path, 1400, frameHeight, '#ffffff'),
  )
