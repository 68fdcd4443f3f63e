import type { Container, Texture } from 'pixi.js'

interface Entry {
  made: Promise<Texture | null>
  texture: Texture | null
  bytes: number
  users: number
}
const bytesOf = ({ source }: Texture) => source.pixelWidth * source.pixelHeight * 4

/**
 * Textures that several nodes show, made once per key. One that a node still shows is never destroyed; the others
 * stay while there is room for them, the least recently used going first.
 */
export class TexturePool {
  private readonly entries = new Map<string, Entry>()
  private readonly byteBudget: number
  private readonly maxEntries: number
  private bytes = 0

  constructor(byteBudget: number, maxEntries = Infinity) {
    this.byteBudget = byteBudget
    this.maxEntries = maxEntries
  }
  get size(): number {
    return this.entries.size
  }

  /** The node that `draw` makes keeps the texture alive until it is destroyed. Null when there is no texture. */
  async use<Node extends Container>(
    key: string,
    make: () => Promise<Texture | null>,
    draw: (texture: Texture) => Node,
  ): Promise<Node | null> {
    const entry = this.take(key, make)
    entry.users++
    const release = () => {
      entry.users--
      if (this.entries.get(key) === entry) this.trim()
      else if (!entry.users) entry.texture?.destroy(true)
    }
    try {
      const texture = await entry.made
      if (texture) return draw(texture).once('destroyed', () => queueMicrotask(release)) as Node
    } catch (error) {
      release()
      throw error
    }
    release()
    return null
  }
  /** The next user has it made anew. */
  forget(key: string): void {
    const entry = this.entries.get(key)
    if (!entry) return
    this.entries.delete(key)
    this.bytes -= entry.bytes
    if (!entry.users) entry.texture?.destroy(true)
  }
  clear(): void {
    for (const key of this.entries.keys()) this.forget(key)
  }

  private take(key: string, make: () => Promise<Texture | null>): Entry {
    const known = this.entries.get(key)
    this.entries.delete(key)
    if (known && !known.texture?.destroyed) {
      this.entries.set(key, known)
      return known
    }
    this.bytes -= known?.bytes ?? 0
    const entry: Entry = { made: make(), texture: null, bytes: 0, users: 0 }
    this.entries.set(key, entry)
    const settle = (texture: Texture | null) => this.settle(key, entry, texture)
    entry.made.then(settle, () => settle(null))
    return entry
  }
  /** What failed leaves nothing behind, so that the next one tries again. */
  private settle(key: string, entry: Entry, texture: Texture | null): void {
    entry.texture = texture
    if (this.entries.get(key) !== entry) return
    if (!texture) {
      this.entries.delete(key)
      return
    }
    entry.bytes = bytesOf(texture)
    this.bytes += entry.bytes
    this.trim()
  }
  private trim(): void {
    for (const [key, entry] of this.entries) {
      if (this.bytes <= this.byteBudget && this.entries.size <= this.maxEntries) return
      if (!entry.users && entry.texture) this.forget(key)
    }
  }
}
