import { expect, it } from 'vitest'
import { tellLinkBreak } from '../../../bridge/linkBreaks.ts'
import type { OutputSlidePayload } from '../../layers/renderState.ts'
import { getLiveInputManager } from '../../services/liveInputs/liveInputManager.ts'
import { followPayloads } from './outputPayloads.ts'

function openWindow(cached: Promise<OutputSlidePayload | null>, ask = () => cached) {
  const shown: OutputSlidePayload[] = []
  let push: (payload: OutputSlidePayload) => void = () => {}
  const onSlidePayload = (listener: typeof push) => {
    push = listener
    return () => {}
  }
  const end = followPayloads({ onSlidePayload, requestCurrentPayload: ask }, 'screen:a', (payload) =>
    shown.push(payload),
  )
  return { shown, end, push: (payload: OutputSlidePayload) => push(payload) }
}
const settled = () => new Promise((resolve) => setTimeout(resolve))

it('shows what was on air before it opened, unless something newer came first', async () => {
  const late = openWindow(Promise.resolve({ slideId: 'old' }))
  late.push({ transport: 'pause' })
  await settled()
  expect(late.shown).toEqual([{ slideId: 'old' }])

  const overtaken = openWindow(Promise.resolve({ slideId: 'old' }))
  overtaken.push({ slideId: 'new' })
  await settled()
  expect(overtaken.shown).toEqual([{ slideId: 'new' }])

  const failing = openWindow(Promise.reject(new Error('The host is gone.')))
  await settled()
  failing.push({ slideId: 'new' })
  expect(failing.shown).toEqual([{ slideId: 'new' }])
})

it('asks again for what was on air while its road to the host was broken', async () => {
  const missed: OutputSlidePayload[] = [{ slideId: 'first' }, { slideId: 'missed' }]
  const output = openWindow(Promise.resolve(null), async () => missed.shift()!)
  await settled()
  tellLinkBreak()
  await settled()
  expect(output.shown).toEqual([{ slideId: 'first' }, { slideId: 'missed' }])
})

it("knows the inputs of the window's other outputs and of a slide that is leaving, as they were last set up", () => {
  const [one, other] = [openWindow(Promise.resolve(null)), openWindow(Promise.resolve(null))]
  const payload = (slideKey: string, source: string, chromaKey = 'old') =>
    ({
      renderState: { slideKey },
      liveInputs: { configs: [{ id: source, kind: 'ndi', opts: { sourceName: source }, chromaKey }], feeds: {} },
    }) as unknown as OutputSlidePayload
  const known = () => ['a', 'b', 'c'].map((id) => getLiveInputManager().resolveKey(id) !== null)
  one.push(payload('first', 'a'))
  other.push(payload('first', 'c'))
  one.push(payload('second', 'b'))
  one.push(payload('second', 'b', 'new'))
  expect(known()).toEqual([true, true, true])
  expect(getLiveInputManager().getConfig('ndi:b')).toMatchObject({ chromaKey: 'new' })
  one.push(payload('third', 'b'))
  other.end()
  one.push(payload('third', 'b'))
  expect(known()).toEqual([false, true, false])
  one.end()
})
