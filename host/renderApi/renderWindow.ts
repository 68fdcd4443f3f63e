import { randomUUID } from 'node:crypto'
import { desktopApi } from '../../bridge/contract.ts'
import type { Host } from '../host.ts'
import { sendIfAlive } from '../ipc/router.ts'
import type { Win } from '../shell/shell.ts'

const { worker } = desktopApi.renderApi
const limitSeconds = 60
const closedText = 'The render window closed before the render finished.'

interface Waiting {
  win: Win
  id: string
  settle: (value: unknown) => void
  fail: (error: Error) => void
}

/** Hands jobs to a hidden window, one at a time: two at once would only wait for the same engine. */
export function createRenderWindow({ router, shell, pageAddress }: Pick<Host, 'router' | 'shell' | 'pageAddress'>) {
  let opening: Promise<Win> | null = null
  let current: Win | null = null
  let waiting: Waiting | null = null
  let tail: Promise<unknown> = Promise.resolve()
  const ready = new WeakMap<Win, () => void>()

  router.listen(worker.ready, ({ win }) => ready.get(win)?.())
  router.listen(worker.result, ({ win }, { id, ok, value, error }) => {
    if (waiting?.win !== win || waiting.id !== id) return
    if (ok) waiting.settle(value)
    else waiting.fail(new Error(typeof error === 'string' ? error : 'The render failed.'))
  })

  async function open(): Promise<Win> {
    const win = await shell.open({
      url: pageAddress('render-worker'),
      title: 'Hesk Editor Render',
      bounds: { width: 1280, height: 720 },
      show: false,
      focus: false,
      offscreen: true,
    })
    current = win
    const forget = () => {
      if (current === win) opening = current = null
      if (waiting?.win === win) waiting.fail(new Error(closedText))
    }
    win.on('closed', forget)
    win.on('crashed', () => void win.close(true))
    await new Promise<void>((resolve, reject) => {
      ready.set(win, resolve)
      win.on('closed', () => reject(new Error(closedText)))
    })
    return win
  }

  async function run(kind: 'fields' | 'render', payload: object): Promise<unknown> {
    const id = randomUUID()
    let timer: NodeJS.Timeout | undefined
    try {
      return await new Promise((settle, fail) => {
        timer = setTimeout(() => {
          fail(new Error(`The render did not finish within ${limitSeconds}s.`))
          // What it still does would hold up every job after this one.
          const stuck = current
          opening = current = null
          void stuck?.close(true)
        }, limitSeconds * 1000)
        opening ??= open().catch((error: unknown) => {
          opening = null
          throw error
        })
        opening.then((win) => {
          waiting = { win, id, settle, fail }
          if (!sendIfAlive(win, worker.onJob, { id, kind, payload })) fail(new Error(closedText))
        }, fail)
      })
    } finally {
      clearTimeout(timer)
      waiting = null
    }
  }

  return {
    isUp: () => current !== null,
    run(kind: 'fields' | 'render', payload: object): Promise<unknown> {
      const result = tail.then(() => run(kind, payload))
      tail = result.catch(() => {})
      return result
    },
    async close(): Promise<void> {
      await current?.close(true)
    },
  }
}
