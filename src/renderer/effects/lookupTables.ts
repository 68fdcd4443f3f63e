import { BufferImageSource, Texture } from 'pixi.js'
import { buildGradientMapLut, sampleCurve, toneChannels, type Curves, type MapStop } from '../../fills/toneTables.ts'

function tableTexture(texels: readonly (readonly number[])[]): Texture {
  const resource = Uint8Array.from(texels.flatMap((color) => [...color, 255]))
  const size = { width: 256, height: texels.length / 256 }
  return new Texture({ source: new BufferImageSource({ resource, ...size, format: 'rgba8unorm' }) })
}

/** One row for each of the channels. */
export const createCurvesLUTTexture = (curves: Curves = {}): Texture =>
  tableTexture(toneChannels.flatMap((channel) => sampleCurve(curves[channel]).map((level) => [level, level, level])))

export const createGradientMapLUTTexture = (stops: readonly MapStop[], reversed: boolean): Texture =>
  tableTexture(buildGradientMapLut(stops, reversed))
