import type { Texture } from 'pixi.js'
import loaders from 'virtual:shader-modules'
import type { ShaderModule } from './ShaderPicture.ts'

export interface LoadedShader {
  name: string
  module: ShaderModule
  /** The pictures that it always reads, by their names in the program. */
  textures: Record<string, Texture>
}

/** With all that it needs: a still or an export has no second chance to draw it. */
export async function loadShader(name: string): Promise<LoadedShader> {
  const load = loaders[name]
  if (!load) throw new Error(`shader "${name}" is not loaded`)
  const { default: module } = await load()
  if (!module.textures.some((texture) => texture.name === 'uNoiseTexture')) return { name, module, textures: {} }
  const { paperNoiseTexture } = await import('./paperNoise.ts')
  return { name, module, textures: { uNoiseTexture: await paperNoiseTexture() } }
}
