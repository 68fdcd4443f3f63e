import { afterEach, expect, it, vi } from 'vitest'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('goes on after the sound device was lost, also when it is away for long', async () => {
  vi.useFakeTimers()
  const contexts: FakeContext[] = []
  let hasDevice = true
  class FakeContext extends EventTarget {
    state = 'running'
    constructor() {
      super()
      contexts.push(this)
    }
    async resume() {
      if (hasDevice) this.state = 'running'
      this.dispatchEvent(new Event(hasDevice ? 'statechange' : 'error'))
    }
    lose() {
      this.state = 'suspended'
      this.dispatchEvent(new Event('error'))
      this.dispatchEvent(new Event('statechange'))
    }
  }
  vi.stubGlobal('AudioContext', FakeContext)
  const { AudioEngine } = await import('./AudioEngine.ts')
  const engine = new AudioEngine()
  engine.context()
  contexts[0]!.lose()
  await vi.advanceTimersByTimeAsync(2000)
  expect(engine.contextState()).toBe('running')
  hasDevice = false
  contexts[0]!.lose()
  await vi.advanceTimersByTimeAsync(600_000)
  expect(engine.contextState()).toBe('suspended')
  hasDevice = true
  await vi.advanceTimersByTimeAsync(30_000)
  expect(engine.contextState()).toBe('running')
  expect(contexts).toHaveLength(1)
})
