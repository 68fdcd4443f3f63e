import { Container, Matrix, Sprite } from 'pixi.js'
import type { GeneratorManifest } from '../../../fills/generators/manifest.ts'
import { toRgba } from '../../../fills/paletteColors.ts'
import { destroyNode } from '../../gpu/ownership.ts'
import { drawInto } from '../../gpu/targets.ts'
import type { GeneratorFactory, GeneratorInstance, GeneratorSurface, Look } from '../generator.ts'
import { createParamReader } from '../paramReader.ts'
import { particleTexture } from './atlas.ts'
import { kindOf, seedField, seedingKey } from './field.ts'
import { DESIGN_FRAME, type Particle } from './kind.ts'

function spriteOf({ textureKey, tint, blend }: Particle) {
  const [red, green, blue, opacity] = toRgba(tint)
  const texture = particleTexture(textureKey)
  return {
    opacity,
    sprite: new Sprite({ texture, anchor: 0.5, tint: [red, green, blue], blendMode: blend ?? 'normal' }),
  }
}

function createField(manifest: GeneratorManifest, { renderer, target }: GeneratorSurface): GeneratorInstance {
  const container = new Container()
  const { width, height } = DESIGN_FRAME
  const scale = Math.max(target.width / width, target.height / height)
  const covering = new Matrix(
    scale,
    0,
    0,
    scale,
    (target.width - width * scale) / 2,
    (target.height - height * scale) / 2,
  )
  let seededFor = ''
  let field: ({ particle: Particle } & ReturnType<typeof spriteOf>)[] = []
  const seed = (look: Look) => {
    for (const sprite of container.removeChildren()) sprite.destroy()
    field = seedField(manifest, look).map((particle) => ({ particle, ...spriteOf(particle) }))
    for (const { sprite } of field) container.addChild(sprite)
  }
  return {
    draw(look, seconds) {
      const key = seedingKey(manifest, look)
      if (key !== seededFor) seed(look)
      seededFor = key
      const place = kindOf(manifest).place(createParamReader(manifest.params, look.params), seconds)
      for (const { particle, sprite, opacity } of field) {
        const { x, y, rotation, scaleX, scaleY, alpha } = place(particle)
        sprite.position.set(x, y)
        sprite.scale.set(scaleX, scaleY)
        sprite.rotation = rotation
        sprite.alpha = alpha * opacity
      }
      drawInto(renderer, container, target, covering)
    },
    destroy: () => destroyNode(container),
  }
}

export const createParticleGenerator = (manifest: GeneratorManifest): GeneratorFactory => ({
  moves: true,
  create: (surface) => createField(manifest, surface),
})
