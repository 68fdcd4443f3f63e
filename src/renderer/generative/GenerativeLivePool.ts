import type { Container, Texture } from 'pixi.js'
import type { GenerativeAnimator } from './GenerativeAnimator.ts'

/** A generator with its target, which can be given one look after the other. */
export interface PooledPicture<Request> {
  texture: Texture
  draw(request: Request, showSeconds: number): void
  destroy(): void
}
export interface PictureOrder<Request> {
  /** Pictures of the same kind can stand in for each other: same generator, same size. */
  kind: string
  /** Plain data: equal requests share one picture. */
  request: Request
  moves: boolean
  create: () => PooledPicture<Request>
}

interface Entry {
  kind: string
  recipeKey: string
  picture: PooledPicture<unknown>
  owners: number
  stop?: () => void
  releaseTimer?: ReturnType<typeof setTimeout>
}

/** Outlasts the gap between two steps of a dragged slider. */
const GRACE_MS = 1000

/**
 * The generated pictures of one engine. A rebuilt layer, the next slide with the same background and every letter of a
 * text share one; a changed look takes over one that has just been let go, and never one that is still on stage.
 */
export class GenerativeLivePool {
  private readonly entries = new Set<Entry>()
  readonly animator: GenerativeAnimator

  constructor(animator: GenerativeAnimator) {
    this.animator = animator
  }
  get size(): number {
    return this.entries.size
  }

  /** The picture is kept for as long as what `show` makes of it lives. */
  acquire<Request, Shown extends { node: Container }>(
    order: PictureOrder<Request>,
    show: (texture: Texture) => Shown,
  ): Shown {
    const entry = this.entryFor(order)
    clearTimeout(entry.releaseTimer)
    try {
      if (!entry.owners) this.start(entry, order)
    } catch (error) {
      this.dispose(entry)
      throw error
    }
    const shown = show(entry.picture.texture)
    entry.owners++
    shown.node.once('destroyed', () => this.release(entry))
    return shown
  }

  disposeAll(): void {
    for (const entry of this.entries) this.dispose(entry)
  }

  private entryFor<Request>({ kind, request, create }: PictureOrder<Request>): Entry {
    const recipeKey = JSON.stringify(request)
    const alike = [...this.entries].filter((entry) => entry.kind === kind)
    const found = alike.find((entry) => entry.recipeKey === recipeKey) ?? alike.find(({ owners }) => !owners)
    const entry = Object.assign(found ?? { kind, picture: create(), owners: 0 }, { recipeKey })
    this.entries.add(entry)
    return entry
  }

  private start<Request>(entry: Entry, { request, moves }: PictureOrder<Request>): void {
    const draw = (showSeconds: number) => entry.picture.draw(request, showSeconds)
    if (moves) entry.stop = this.animator.register({ moves, draw })
    else draw(0)
  }

  private release(entry: Entry): void {
    if (--entry.owners || !this.entries.has(entry)) return
    entry.stop?.()
    entry.releaseTimer = setTimeout(() => this.dispose(entry), GRACE_MS)
  }

  private dispose(entry: Entry): void {
    clearTimeout(entry.releaseTimer)
    entry.stop?.()
    this.entries.delete(entry)
    entry.picture.destroy()
  }
}
