import type { UnitPlates } from './bake.ts'

interface Entry<Plates> {
  key: string
  plates: Plates
  holders: number
  used: number
}

/** Pieces of texts for the next time that they are shown. What nobody shows ends when there is too much of it. */
export class PlateCache<Plates extends Pick<UnitPlates, 'bytes' | 'destroy'> = UnitPlates> {
  private readonly entries = new Map<string, Entry<Plates>>()
  /** Also those whose place in the cache was taken while somebody showed them. */
  private readonly known = new Map<Plates, Entry<Plates>>()
  private clock = 0

  constructor(readonly capBytes: number) {}

  get size(): number {
    return this.entries.size
  }
  get totalBytes(): number {
    return this.bytesWhere(() => true)
  }
  private bytesWhere(test: (entry: Entry<Plates>) => boolean): number {
    return [...this.entries.values()].reduce((sum, entry) => sum + (test(entry) ? entry.plates.bytes : 0), 0)
  }

  /** The caller holds the plates until it releases them. */
  acquire(key: string): Plates | null {
    const entry = this.entries.get(key)
    if (!entry) return null
    entry.holders++
    entry.used = ++this.clock
    return entry.plates
  }
  fits(bytes: number): boolean {
    return this.bytesWhere(({ holders }) => holders > 0) + bytes <= this.capBytes
  }
  insert(key: string, plates: Plates, holders = 1): void {
    const before = this.entries.get(key)
    const entry = { key, plates, holders, used: ++this.clock }
    this.entries.set(key, entry)
    this.known.set(plates, entry)
    if (before && !before.holders) this.end(before)
    this.evict()
  }
  release(plates: Plates): void {
    const entry = this.known.get(plates)
    if (!entry) return plates.destroy()
    entry.holders = Math.max(0, entry.holders - 1)
    if (!entry.holders && this.entries.get(entry.key) !== entry) this.end(entry)
    this.evict()
  }
  /** Ends everything that nobody shows. */
  clear(): void {
    this.evict(0)
  }

  private evict(mostBytes = this.capBytes): void {
    const idle = [...this.entries.values()].filter(({ holders }) => !holders).toSorted((a, b) => a.used - b.used)
    for (const entry of idle) {
      if (this.totalBytes <= mostBytes) return
      this.entries.delete(entry.key)
      this.end(entry)
    }
  }
  private end({ plates }: Entry<Plates>): void {
    this.known.delete(plates)
    plates.destroy()
  }
}
