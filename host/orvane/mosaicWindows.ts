import { desktopApi } from '../../bridge/contract.ts'
import { planMosaicStrip as planMosaic, type MosaicStrip as MosaicLayout } from '../../src/geometry/mosaicStrip.ts'
import { sendIfAlive } from '../ipc/router.ts'
import type { Win } from '../shell/shell.ts'
import {
  captureKey,
  pageParameters,
  type OsrDeps,
  type OsrOutputIdentity,
  type RenderWindowAcquirer,
} from './osrAcquire.ts'
import { callEach, type CaptureSpec, type PaintFrame, type PaintSink } from './paintFrame.ts'
import { acquireRenderWindow, createHolding, type RecoveryNotice, type RenderWindowHandle } from './renderWindows.ts'

/** A new window that never draws must not keep the next output from starting. */
const drawnWithinMs = 60_000

interface MosaicMember {
  renderKey: string
  slotKey: string
  holders: number
  sinks: Set<PaintSink>
  closedCbs: Set<() => void>
  recoveryCbs: Set<(notice: RecoveryNotice) => void>
}
/** A window with the members that it was opened for, in the order of their slots. */
interface Strip {
  window: RenderWindowHandle
  layout: MosaicLayout
  members: MosaicMember[]
}

export const mosaicPoolKey = (capture: CaptureSpec, identity: OsrOutputIdentity): string =>
  `mosaic:${captureKey(capture, identity)}`
export const mosaicSlotKey = (poolKey: string, renderKey: string): string => `${poolKey}#${renderKey}`

/** A view, no copy. */
export function sliceMosaicSlot(
  capture: Uint8Array,
  { width, height, slots }: MosaicLayout,
  index: number,
): Uint8Array {
  const slot = slots[index]
  if (!slot) throw new Error(`no mosaic slot ${index} (mosaic has ${slots.length})`)
  const expected = width * height * 4
  if (capture.length !== expected)
    throw new Error(
      `mosaic capture is ${capture.length} bytes, expected ${expected} (${width}x${height}) — capture does not match the layout`,
    )
  return capture.subarray(slot.byteOffset, slot.byteOffset + slot.byteLength)
}

function fanout({ layout, members }: Strip, frame: PaintFrame): void {
  if (frame.width !== layout.width || frame.height !== layout.height) return
  for (const { index, width, height, y } of layout.slots) {
    if (frame.band !== undefined && frame.band !== index) continue
    const bitmap = () => {
      const strip = frame.bitmap()
      return strip.length === layout.width * layout.height * 4
        ? sliceMosaicSlot(strip, layout, index)
        : new Uint8Array()
    }
    const surface = frame.surface && { ...frame.surface, rowOffset: frame.surface.rowOffset + y }
    const own = { width, height, bitmap, surface, repeat: frame.repeat, paintedAt: frame.paintedAt }
    callEach(members[index]!.sinks, own, '[mosaicWindow] sink threw on paint:')
  }
}

/** A page paints a slot only when it has drawn what that shows. */
function whenDrawn(window: RenderWindowHandle, slots: number[]): Promise<void> {
  const waiting = new Set(slots)
  if (!waiting.size) return Promise.resolve()
  return new Promise((resolve, reject) => {
    const end = (settle: () => void) => {
      clearTimeout(timer)
      removeSink()
      settle()
    }
    const timer = setTimeout(
      () => end(() => reject(new Error('The new output window did not draw in time.'))),
      drawnWithinMs,
    )
    const removeSink = window.addSink(({ band }) => {
      if (band === undefined || (waiting.delete(band) && !waiting.size)) end(resolve)
    })
    window.onClosed(() => end(() => reject(new Error('The new output window was closed.'))))
  })
}

/** Outputs of one size and rate, painted below each other by one window. */
class MosaicPool {
  private members: MosaicMember[] = []
  private strip: Strip | null = null
  /** The window that is about to take over: it must hear of every slide that comes meanwhile. */
  private incoming: Win | null = null
  private chain: Promise<unknown> = Promise.resolve()
  private steps = 0

  constructor(
    private readonly poolKey: string,
    private readonly capture: CaptureSpec,
    private readonly identity: OsrOutputIdentity,
    private readonly deps: OsrDeps & { nextGeneration: () => number; onEmpty: () => void },
  ) {}

  join(renderKey: string): Promise<RenderWindowHandle> {
    return this.inOrder(async () => {
      const known = this.members.find((member) => member.renderKey === renderKey)
      if (known) return this.makeSlotHandle(known)
      const slotKey = mosaicSlotKey(this.poolKey, renderKey)
      const sets = { sinks: new Set<never>(), closedCbs: new Set<never>(), recoveryCbs: new Set<never>() }
      const member: MosaicMember = { renderKey, slotKey, holders: 0, ...sets }
      await this.rehome([...this.members, member])
      return this.makeSlotHandle(member)
    })
  }

  private inOrder<Answer>(step: () => Promise<Answer>): Promise<Answer> {
    this.steps++
    const own = this.chain.then(step).finally(() => {
      this.steps--
      this.endIfEmpty()
    })
    this.chain = own.catch(() => {})
    return own
  }
  private endIfEmpty(): void {
    if (!this.steps && !this.members.length) this.deps.onEmpty()
  }

  /** The old window paints on until the new one shows the same. When that fails, everything stays as it was. */
  private async rehome(members: MosaicMember[]): Promise<void> {
    const next = members.length ? await this.openStrip(members).finally(() => (this.incoming = null)) : null
    this.strip?.window.release()
    this.strip = next
    this.members = members
    if (!next) return
    next.window.addSink((frame) => fanout(next, frame))
    next.window.onClosed(() => this.poolWindowDied())
    next.window.onRecovery((notice) => {
      for (const { recoveryCbs } of members) callEach(recoveryCbs, notice, '[mosaicWindow] recovery handler threw:')
    })
  }

  private async openStrip(members: MosaicMember[]): Promise<Strip> {
    const { createWindow, loadWindow, resolveSurfaceReader, nextGeneration } = this.deps
    const { width, height, fps } = this.capture
    const { transparent, sharedTexture } = this.identity
    const layout = planMosaic(members.length, width, height)
    const slots = JSON.stringify(members.map(({ slotKey }) => slotKey))
    const params = { slots, width: String(width), height: String(height), ...pageParameters(fps, this.identity) }
    const window = await acquireRenderWindow({
      key: `${this.poolKey}#gen${nextGeneration()}`,
      capture: { width, height: layout.height, fps },
      captureOptions: { bands: members.length, transparent, sharedTexture, resolveSurfaceReader },
      create: async () => (this.incoming = await createWindow()),
      load: (win) => loadWindow(win, params),
    })
    const running = members.flatMap(({ sinks }, index) => (sinks.size ? [index] : []))
    await whenDrawn(window, running).catch((error: unknown) => {
      window.release()
      throw error
    })
    return { window, layout, members }
  }

  private poolWindowDied(): void {
    const { members } = this
    this.members = []
    this.strip = null
    this.endIfEmpty()
    for (const member of members) {
      const callbacks = Array.from(member.closedCbs)
      for (const set of [member.closedCbs, member.recoveryCbs, member.sinks]) set.clear()
      callEach(callbacks, undefined, '[mosaicWindow] close handler threw:')
    }
  }

  private leave(member: MosaicMember): void {
    this.inOrder(async () => {
      // Somebody may have come for it meanwhile, or left too: one new window serves for all that went.
      const staying = this.members.filter(({ holders }) => holders > 0)
      if (!this.members.includes(member) || staying.includes(member)) return
      this.members = staying
      await this.rehome(staying)
    }).catch((error: unknown) => console.error('[mosaicWindow] re-home after slot release failed:', error))
  }

  private makeSlotHandle(member: MosaicMember): RenderWindowHandle {
    const { slotKey } = member
    const window = () => this.strip?.window
    return {
      key: slotKey,
      created: member.holders === 0,
      get win() {
        return window()?.win ?? null
      },
      ...createHolding(member, () => this.leave(member)),
      captureDiag: () => window()?.captureDiag() ?? null,
      noteGenlockTick: () => window()?.noteGenlockTick(),
      osrFrameRate: () => window()?.osrFrameRate() ?? 0,
      sendSlidePayload: (payload) => {
        for (const win of [window()?.win, this.incoming])
          sendIfAlive(win, desktopApi.orvanePopout.onMosaicSlidePayload, { slotKey, payload })
      },
    }
  }
}

export function createMosaicPools(deps: OsrDeps): (identity: OsrOutputIdentity) => RenderWindowAcquirer {
  const pools = new Map<string, MosaicPool>()
  let generation = 0
  const nextGeneration = () => ++generation
  return function mosaicAcquire(identity) {
    return (capture) => {
      const poolKey = mosaicPoolKey(capture, identity)
      const onEmpty = () => pools.get(poolKey) === pool && pools.delete(poolKey)
      const pool: MosaicPool =
        pools.get(poolKey) ?? new MosaicPool(poolKey, capture, identity, { ...deps, nextGeneration, onEmpty })
      pools.set(poolKey, pool)
      return pool.join(identity.renderKey)
    }
  }
}
