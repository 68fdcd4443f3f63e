import { EventEmitter } from 'node:events'
import type { Container, Texture } from 'pixi.js'
import { expect, it } from 'vitest'
import { TexturePool } from './texturePool.ts'

/** The renderer's own classes need a browser. */
const square = async () => {
  const texture = {
    source: { pixelWidth: 10, pixelHeight: 10 },
    destroyed: false,
    destroy: () => void (texture.destroyed = true),
  }
  return texture as unknown as Texture
}
const settled = () => new Promise((resolve) => setTimeout(resolve))
class Picture extends EventEmitter {
  readonly texture: Texture
  constructor(texture: Texture) {
    super()
    this.texture = texture
  }
  destroy = () => this.emit('destroyed')
}
const show = (pool: TexturePool, key: string, make: () => Promise<Texture | null> = square) =>
  pool.use(key, make, (texture) => new Picture(texture) as unknown as Picture & Container)

it('makes a texture once for all who ask meanwhile, and anew after a failure', async () => {
  const pool = new TexturePool(1000)
  let made = 0
  const count = () => (made++, square())
  const [one, two] = await Promise.all([show(pool, 'a', count), show(pool, 'a', count)])
  expect([made, one!.texture === two!.texture]).toEqual([1, true])
  expect(await show(pool, 'b', async () => null)).toBeNull()
  await expect(show(pool, 'b', () => Promise.reject(new Error('broken')))).rejects.toThrow('broken')
  expect(await show(pool, 'b')).not.toBeNull()
})

it('never destroys what is shown, and keeps the rest within its budget', async () => {
  const pool = new TexturePool(1000)
  const shown = (await show(pool, 'shown'))!
  for (const key of ['a', 'b', 'c', 'd']) (await show(pool, key))!.destroy()
  await settled()
  expect([pool.size, shown.texture.destroyed]).toEqual([2, false])
  const others = await Promise.all(['x', 'y', 'z'].map((key) => show(pool, key)))
  expect(others.some((one) => one!.texture.destroyed)).toBe(false)
  others.forEach((one) => one!.destroy())
  shown.destroy()
  await settled()
  expect(pool.size).toBe(2)
})

it('lets go of a forgotten texture only when its last node is gone', async () => {
  const pool = new TexturePool(1000)
  const node = (await show(pool, 'a'))!
  const { texture } = node
  pool.clear()
  expect(texture.destroyed).toBe(false)
  node.destroy()
  await settled()
  expect([texture.destroyed, pool.size]).toEqual([true, 0])
})
