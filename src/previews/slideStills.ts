import { drawStill, storeStill } from './drawStill.ts'
import { loadSlideThumbnailHit } from './olderStills.ts'
import { previewPorts, type SlideSource } from './previewPorts.ts'
import { enqueueThumbnailRender } from './renderQueue.ts'
import { previewFilesOf, stillKey, stillPath, webpBlob, type StillAddress, type StillReading } from './stillFiles.ts'
import { readLivePreviewStamp, stampOfSlide } from './stillStamps.ts'
import { findStillVariant } from './stillVariant.ts'
import { collectSlideRenderRefs } from '../renderer/engine/slideRenders.ts'

export interface Still {
  /** Null until there is a picture, and for a slide that has nothing to show. */
  url: string | null
  /** It shows the slide as it is now. */
  fresh: boolean
}
interface Picture {
  address: StillAddress
  /** The ids of the other slides that are seen in it. */
  shows: string[]
  url: string
  stamp: string | null
}
const none: Still = Object.freeze({ url: null, fresh: false })
const blank: Still = Object.freeze({ url: null, fresh: true })
interface Wish {
  address: StillAddress
  askedAt: number
}
/** An image element that has just been given the old address must still find it. */
const releaseAfterMs = 2000
/** Tiles that come into view together ask within this time, one after the other. */
const togetherMs = 200

type FindSlide = (address: StillAddress) => SlideSource | null

/** The small pictures of the open files' slides. Stored ones show at once; missing and old ones are drawn one by one. */
export class SlideStills {
  private readonly pictures = new Map<string, Picture>()
  private readonly looked = new Map<string, Promise<void>>()
  /** What is to be drawn, the newest wish last. */
  private readonly wishes = new Map<string, Wish>()
  private readonly listeners = new Set<(address: StillAddress) => void>()
  private isDrawing = false
  private generation = 0
  private readonly findSlide: FindSlide

  constructor(findSlide: FindSlide = ({ fileId, slideId }) => previewPorts.findSlide(fileId, slideId)) {
    this.findSlide = findSlide
  }

  get(fileId: string, slideId: string, formatId: string, reading?: StillReading): Still {
    const address = { fileId, slideId, formatId, reading }
    if (this.isBlank(address)) return blank
    const picture = this.pictures.get(stillKey(address))
    return picture ? { url: picture.url, fresh: picture.stamp === this.describe(address)?.stamp } : none
  }
  /**
   * Asks for an up-to-date picture. The newest wishes are served first, those of a page from its top; listeners hear of
   * each that came.
   */
  request(fileId: string, slideId: string, formatId: string, reading?: StillReading): void {
    if (this.get(fileId, slideId, formatId, reading).fresh) return
    const address = { fileId, slideId, formatId, ...(reading && { reading }) }
    const key = stillKey(address)
    void this.look(address)
    const askedAt = performance.now()
    if (askedAt - (this.wishes.get(key)?.askedAt ?? -Infinity) > togetherMs) this.wishes.delete(key)
    this.wishes.set(key, { address, askedAt })
    void this.draw()
  }
  onChange(listener: (address: StillAddress) => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }
  /** Something outside the slide's record changed how it looks. */
  announce(address: StillAddress): void {
    for (const listener of this.listeners) listener(address)
  }
  /** Whoever shows a picture that is no longer true asks for a new one. */
  announceAll(): void {
    for (const { address } of this.pictures.values()) this.announce(address)
  }
  /** When the project closes. */
  clear(): void {
    this.generation++
    for (const { url } of this.pictures.values()) URL.revokeObjectURL(url)
    for (const map of [this.pictures, this.looked, this.wishes]) map.clear()
  }

  /** Its last picture would still show what was deleted. */
  private isBlank(address: StillAddress): boolean {
    const source = this.findSlide(address)
    return source !== null && !findStillVariant(source.slide, address.formatId, address.reading)
  }
  private describe(address: StillAddress) {
    const source = this.findSlide(address)
    const found = source && findStillVariant(source.slide, address.formatId, address.reading)
    return found && { source, ...found, stamp: stampOfSlide(source, found.variant) }
  }
  private show(address: StillAddress, image: Blob, stamp: string | null): void {
    const key = stillKey(address)
    const former = this.pictures.get(key)?.url
    const shows = collectSlideRenderRefs(this.describe(address)?.variant.layers ?? []).map(({ slideId }) => slideId)
    this.pictures.set(key, { url: URL.createObjectURL(image), stamp, address, shows })
    if (former) setTimeout(() => URL.revokeObjectURL(former), releaseAfterMs)
    this.announce(address)
    for (const { shows: seen, address: other } of this.pictures.values())
      if (seen.includes(address.slideId)) this.request(other.fileId, other.slideId, other.formatId, other.reading)
  }
  private look(address: StillAddress): Promise<void> {
    const key = stillKey(address)
    const known = this.looked.get(key)
    if (known) return known
    const look = this.readStored(address).then(() => {
      // Its file is still being opened: the next request looks again.
      if (!this.describe(address)) this.looked.delete(key)
    })
    this.looked.set(key, look)
    return look
  }
  private async readStored(address: StillAddress): Promise<void> {
    const found = this.describe(address)
    if (found?.isExact) await this.warm(found.source.projectPath, address)
    if (found && !found.source.isPassing && !address.reading) void this.showOlder(found.source.projectPath, address)
  }
  /** While the slide waits for its own picture: what an export, a content pack or an older version made of it. */
  private async showOlder(projectPath: string, address: StillAddress): Promise<void> {
    const { generation } = this
    const isMissing = () => generation === this.generation && !this.pictures.has(stillKey(address))
    if (!isMissing()) return
    const { fileId, slideId, formatId } = address
    const { blob } = await loadSlideThumbnailHit({ projectId: projectPath, fileId, slideId, preferFormatId: formatId })
    if (blob && isMissing()) this.show(address, blob, null)
  }
  /** Takes up a slide's stored picture, also before its file is open. Draws nothing. */
  async warm(projectPath: string, address: StillAddress): Promise<void> {
    const { generation } = this
    if (this.pictures.has(stillKey(address))) return
    try {
      const files = await previewFilesOf(projectPath)
      const [bytes, stamp] = await Promise.all([
        files?.read(stillPath(address, 'tile')),
        readLivePreviewStamp(projectPath, address, 'tile'),
      ])
      if (bytes?.length && generation === this.generation && !this.pictures.has(stillKey(address)))
        this.show(address, webpBlob(bytes), stamp)
    } catch {
      // Then it is drawn.
    }
  }

  private async draw(): Promise<void> {
    if (this.isDrawing) return
    this.isDrawing = true
    while (this.wishes.size) {
      // Chosen when the turn has come, or a later wish would wait behind this one.
      await enqueueThumbnailRender(() => this.drawNext()).catch((error: unknown) => {
        console.warn('[slideStills] A slide could not be drawn:', error)
      })
    }
    this.isDrawing = false
  }
  private async drawNext(): Promise<void> {
    const wishes = [...this.wishes]
    const newest = Math.max(...wishes.map(([, { askedAt }]) => askedAt))
    const next = wishes.find(([, { askedAt }]) => newest - askedAt <= togetherMs)
    if (!next) return
    const [key, { address }] = next
    this.wishes.delete(key)
    const { generation } = this
    await this.look(address)
    if (generation !== this.generation) return
    const found = this.describe(address)
    if (!found || found.stamp === this.pictures.get(key)?.stamp) return
    const { source, variant, stamp, isExact } = found
    const image = await drawStill(variant, 'tile', source)
    if (generation !== this.generation) return
    this.show(address, image, stamp)
    // Another format's picture stands in for this one, but not on disk.
    if (isExact && !source.isPassing)
      await storeStill({ projectPath: source.projectPath, address, kind: 'tile', image, stamp })
  }
}

/** The window's one service of slide pictures. */
export const slideStills = new SlideStills()
