import { getShaderNoiseTexture } from '@paper-design/shaders'
import { ImageSource, Texture } from 'pixi.js'

let loading: Promise<Texture> | null = null

async function load(): Promise<Texture> {
  const image = getShaderNoiseTexture()!
  await image.decode()
  const resource = await createImageBitmap(image, { colorSpaceConversion: 'none' })
  return new Texture({ source: new ImageSource({ resource, label: 'paper-noise' }) })
}

/** One for the page. After a failure the next request tries again. */
export function paperNoiseTexture(): Promise<Texture> {
  loading ??= load().catch((error: unknown) => {
    loading = null
    throw error
  })
  return loading
}
