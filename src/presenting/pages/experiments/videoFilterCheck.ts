import { Application, BlurFilter, Container, Graphics, Sprite, Texture, VideoSource } from 'pixi.js'

const size = { width: 960, height: 540 }
const videoAddress = '/test-video.webm'

export interface VideoFilterCheck {
  play(): void
  pause(): void
  toggleFilter(): void
  toggleMask(): void
  samplePixels(): void
  /** The line that tells how it stands; logs it when the video has come into another half second. */
  tick(): string
  end(): void
}

function loadVideo(log: (line: string) => void) {
  const video = Object.assign(document.createElement('video'), {
    crossOrigin: 'anonymous',
    muted: true,
    loop: true,
    playsInline: true,
  })
  const loaded = new Promise<void>((resolve, reject) => {
    video.addEventListener('loadeddata', () => resolve(), { once: true })
    video.addEventListener('error', () => reject(new Error('The test video does not load.')), { once: true })
  })
  const ready = loaded.then(async () => {
    const { videoWidth, videoHeight, duration, readyState } = video
    log(`video loaded: ${videoWidth}x${videoHeight}, dur=${duration.toFixed(2)}s, readyState=${readyState}`)
    // Without it the first picture is never decoded.
    await video.play()
    video.pause()
  })
  video.src = videoAddress
  return { video, ready }
}

function createSampler(canvas: HTMLCanvasElement) {
  const copy = Object.assign(document.createElement('canvas'), size)
  const context = copy.getContext('2d', { willReadFrequently: true })!
  return (side: number): number[] => {
    context.drawImage(canvas, 0, 0, size.width, size.height)
    const { data } = context.getImageData(size.width / 2, size.height / 2, side, side)
    const count = side * side
    return [0, 1, 2].map((channel) => {
      let sum = 0
      for (let at = channel; at < data.length; at += 4) sum += data[at]!
      return sum / count
    })
  }
}

function buildScene(stage: Container, video: HTMLVideoElement) {
  const source = new VideoSource({ resource: video, autoPlay: false })
  const holder = stage.addChild(new Container())
  const sprite = holder.addChild(new Sprite(new Texture({ source })))
  sprite.setSize(size.width, size.height)
  const blur = new BlurFilter({ strength: 24, quality: 4 })
  const mask = new Graphics().rect(0, 0, size.width, size.height).fill('white')
  return {
    setFilter: (on: boolean) => void (sprite.filters = on ? [blur] : []),
    setMask(on: boolean) {
      if (on) holder.addChild(mask)
      else holder.removeChild(mask)
      sprite.mask = on ? mask : null
    },
  }
}

/** Whether a video that is drawn on the graphics card keeps playing under a blur or a mask. */
export async function startVideoFilterCheck(
  place: HTMLElement,
  log: (line: string) => void,
): Promise<VideoFilterCheck> {
  const app = new Application()
  // Without the kept buffer everything that is read back is black.
  await app.init({ ...size, background: 'black', preference: 'webgpu', antialias: true, preserveDrawingBuffer: true })
  place.prepend(app.canvas)
  log(`renderer: ${app.renderer.name}`)
  const { video, ready } = loadVideo(log)
  await ready
  const scene = buildScene(app.stage, video)
  const sample = createSampler(app.canvas)
  const on = { filter: false, mask: false }
  let lastTime = 0
  log('ready. Click Play, then Toggle BlurFilter and observe.')

  return {
    play: () => (log('play'), void video.play()),
    pause: () => (log('pause'), video.pause()),
    toggleFilter() {
      scene.setFilter((on.filter = !on.filter))
      log(`filter: ${on.filter}`)
    },
    toggleMask() {
      scene.setMask((on.mask = !on.mask))
      log(`mask: ${on.mask}`)
    },
    samplePixels() {
      const color = sample(10).map((channel) => channel.toFixed(1))
      log(`pixel sample @ (480,270) avg rgb = (${color.join(', ')})  videoTime=${video.currentTime.toFixed(3)}`)
    },
    tick() {
      const { currentTime, paused } = video
      const state = `filter=${on.filter}  mask=${on.mask}  paused=${paused}`
      const status = `videoTime=${currentTime.toFixed(3)}s  px=(${sample(1).join(',')})  ${state}`
      const isNewHalf = Math.floor(currentTime * 2) !== Math.floor(lastTime * 2)
      if (Math.abs(currentTime - lastTime) > 0.001 && isNewHalf) log(`[tick] ${status}`)
      lastTime = currentTime
      return status
    },
    end() {
      video.pause()
      app.destroy({ removeView: true }, { children: true })
    },
  }
}
