import { expect, it } from 'vitest'
import type { OutputSlidePayload } from '../../layers/renderState.ts'
import { followPayloads } from './outputPayloads.ts'

function openWindow(cached: Promise<OutputSlidePayload | null>) {
  const shown: OutputSlidePayload[] = []
  let push: (payload: OutputSlidePayload) => void = () => {}
  const onSlidePayload = (listener: typeof push) => {
    push = listener
    return () => {}
  }
  const end = followPayloads({ onSlidePayload, requestCurrentPayload: () => cached }, 'screen:a', (payload) =>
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
