import { expect, it } from 'vitest'
import type { CdpPipe } from './cdpPipe.ts'
import { WindowPlacement } from './windowPlacement.ts'

it('a window is shown where it was put while it was hidden, also by a browser that tells its place late', async () => {
  const written: object[] = []
  const send = async (method: string, { bounds }: { bounds?: object }) => {
    if (method === 'Browser.getWindowBounds')
      return { bounds: { left: 0, top: 0, width: 1024, height: 600, windowState: 'normal' } }
    written.push(bounds!)
    return {}
  }
  const placement = new WindowPlacement({ send } as unknown as CdpPipe, 1, null, null, true)
  await placement.hide()
  await placement.setBounds({ x: 10, width: 1440, height: 900 })
  await placement.show(false)
  expect(written.at(-1)).toMatchObject({ left: 10, top: 0, width: 1440, height: 900 })
})
