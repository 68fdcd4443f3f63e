import type { PopoutAnswer, PopoutOptions } from '../../bridge/areas/outputs.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { registerOutputAudio } from '../audio/outputAudio.ts'
import { publishForAutomation } from '../automation/publish.ts'
import { createDecklinkLoader } from '../decklink/decklinkAddon.ts'
import { registerDecklinkOutputs } from '../decklink/decklinkOutputs.ts'
import { registerEncodeOutputs } from '../encode/encodeOutputs.ts'
import type { Host } from '../host.ts'
import { broadcastToAllWindows } from '../ipc/router.ts'
import { registerNdiOutputs } from '../ndi/ndiOutputs.ts'
import type { Display, WindowOptions } from '../shell/shell.ts'
import { registerVirtualcamOutputs } from '../virtualcam/virtualcamOutputs.ts'
import { createBindings } from './bindings.ts'
import { findEditor, listOutputDisplays } from './displays.ts'
import { fitPicture } from './fitPicture.ts'
import { buildNativeDisplayWindowOptions, createKiosk, decideKioskTarget, type KioskDecision } from './kiosk.ts'
import { createOffscreenWindows } from './offscreenWindows.ts'
import { acquireRenderWindow, captureOfWindow, listRenderWindows } from './renderWindows.ts'
import { createSinkOutputs, type InTurn } from './sinkOutputs.ts'

const api = desktopApi.orvanePopout
const defaultSize = { width: 1280, height: 720 }

/** One after the other for each output, so that whatever was asked for last is what stays. */
function createTurns(): InTurn {
  const turns = new Map<string, Promise<unknown>>()
  return <Answer>(destinationId: string, work: () => Promise<Answer>): Promise<Answer> => {
    const before = turns.get(destinationId) ?? Promise.resolve()
    const own = before.then(work, work)
    turns.set(destinationId, own)
    const forget = () => turns.get(destinationId) === own && turns.delete(destinationId)
    own.then(forget, forget)
    return own
  }
}

interface Placement {
  decision: KioskDecision
  target: Display | null
  answer: Pick<PopoutAnswer, 'fallback' | 'refusedEditorDisplay'>
}
async function decidePlace({ shell, mainWindow }: Host, opts: PopoutOptions): Promise<Placement> {
  const { displayId, fullscreen = false, allowEditorDisplay = false } = opts
  const displays = await shell.displays()
  const isAsked = displayId !== undefined
  const target = displays.find(({ id }) => isAsked && String(id) === String(displayId)) ?? null
  const editor = await findEditor(mainWindow(), displays)
  const editorDisplayId = editor?.display?.id ?? null
  const decision: KioskDecision = fullscreen
    ? decideKioskTarget({ target, editorDisplayId, editorBounds: editor?.bounds ?? null, allowEditorDisplay })
    : { kiosk: false }
  if (isAsked) {
    const outcome = decision.kiosk ? 'kiosk' : `window(${decision.refusal ?? 'not-fullscreen'})`
    console.log(
      `[kiosk] arm display=${displayId} bounds=${JSON.stringify(target?.bounds ?? null)} primary=${displays.find(({ primary }) => primary)?.id} mainWindowDisplay=${editorDisplayId ?? 'none'} allowEditorDisplay=${allowEditorDisplay} decision=${outcome}`,
    )
  }
  const refusedEditorDisplay = decision.refusal === 'would-cover-editor'
  return { decision, target, answer: { fallback: isAsked && !target, refusedEditorDisplay } }
}

/** Outputs that feed a device or an encoder. A new kind is a folder with a `register…Outputs` and its line here. */
function registerSinkKinds(host: Host, parts: Omit<Parameters<typeof createSinkOutputs>[1], 'windows'>): void {
  const cards = createDecklinkLoader(host.launch)
  const sinks = createSinkOutputs(host, { ...parts, windows: createOffscreenWindows(host, cards.resolveSurfaceReader) })
  registerEncodeOutputs(host, sinks)
  registerNdiOutputs(host, sinks)
  registerDecklinkOutputs(host, sinks, cards.loadDecklink)
  registerVirtualcamOutputs(host, sinks)
  host.router.listen(api.requestCommit, ({ win }) => captureOfWindow(win)?.forcePaint())
}

/** Everything that pages ask about outputs, and the windows that paint them. */
export function registerOutputs(host: Host): void {
  const { shell, router, mainWindow, pageAddress } = host
  const bindings = createBindings(host, (destinationId) => {
    audio.closeNdiAudioWire(destinationId)
    audio.broadcastAudioPlans()
  })
  const audio = registerOutputAudio(host, bindings)
  const inTurn = createTurns()
  const opening = new Set<string>()
  const kiosk = createKiosk(host, async () => {
    // One that only opens yet would cover the display after all.
    const late = Array.from(opening, (id) => inTurn(id, () => bindings.closeOutputWindow(id)))
    await Promise.all([bindings.closeAllOutputWindows(), ...late])
  })
  registerSinkKinds(host, { bindings, audio, inTurn })

  const findDisplay = async ({ displayId }: PopoutOptions) =>
    (await shell.displays()).find(({ id }) => String(id) === String(displayId))

  async function openPopout(destinationId: string, opts: PopoutOptions): Promise<PopoutAnswer> {
    const bound = bindings.get(destinationId)?.handle.win
    if (bound) {
      await bound.show({ focus: !kiosk.isKiosk(destinationId) })
      // An editor whose page crashed asks, and must wait for the display as the one before did.
      const isMissing = opts.displayId !== undefined && !kiosk.isKiosk(destinationId) && !(await findDisplay(opts))
      return { ok: true, alreadyOpen: true, ...(isMissing && { fallback: true }) }
    }
    const { decision, target, answer } = await decidePlace(host, opts)
    if (answer.refusedEditorDisplay && target) {
      const displayName = target.label || 'that display'
      const notice = { destinationId, displayName, covering: false, refusedEditorDisplay: true }
      broadcastToAllWindows(shell, api.onOutputDisplayState, notice)
    }
    const plan = decision.kiosk && target ? buildNativeDisplayWindowOptions(target) : null
    const size = { width: opts.width ?? defaultSize.width, height: opts.height ?? defaultSize.height }
    const placed = target && !answer.refusedEditorDisplay ? target.bounds : null
    const options: Omit<WindowOptions, 'url'> = plan?.options ?? { bounds: placed ?? size, background: '#000000' }
    const key = `screen:${destinationId}`
    const query = new URLSearchParams({ outputKey: key, destinationId, ...(plan && { kiosk: '1' }) })
    const handle = await acquireRenderWindow({
      key,
      create: () => shell.open({ ...options, url: 'about:blank', title: 'Orvane Output' }),
      async load(win) {
        const covering = plan && kiosk.applyKioskWindow(win, destinationId, plan, opts.allowEditorDisplay ?? false)
        await covering
        await win.load(pageAddress(`orvane-popout?${query}`))
        if (covering) await (await covering).reveal()
        else if (!placed) await fitPicture(win, size)
      },
    })
    bindings.bindDestination(destinationId, handle)
    return { ok: true, alreadyOpen: false, ...answer }
  }

  publishForAutomation(host.launch, {
    __e2eOutputBindings: bindings.all,
    __e2eRenderWindowCount: () => listRenderWindows().length,
  })

  router.handle(api.listDisplays, () => listOutputDisplays(shell, mainWindow()))
  router.handle(api.listRunning, () => Array.from(bindings.all.keys()))
  router.handle(api.open, (_from, id, opts = {}) =>
    inTurn(id, () => {
      opening.add(id)
      return openPopout(id, opts).finally(() => opening.delete(id))
    }),
  )
  router.handle(api.close, async (from, id) => {
    await inTurn(id, async () => {
      // Escape in the output itself: it goes as by hand, so that the console hears of it.
      if (bindings.get(id)?.handle.win === from.win) await from.win.close(true)
      else await bindings.unbindDestination(id)
    })
    return { ok: true as const }
  })
  router.handle(api.postSlide, (_from, id, payload) => {
    bindings.postSlide(id, payload)
    return { ok: true as const }
  })
  router.handle(api.requestCurrentPayload, (_from, outputKey) => bindings.currentPayload(outputKey))
  router.listen(api.reportTrace, (_from, report) => broadcastToAllWindows(shell, api.onOutputTrace, report))

  host.warnBeforeClosing(() => {
    const count = bindings.countOnAir()
    if (!count) return null
    return count === 1 ? 'A slide is on air.' : `A slide is on air on ${count} outputs.`
  })
}
