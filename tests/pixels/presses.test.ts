import { expect, it } from 'vitest'
import { cdp } from 'vitest/browser'
import { keepPresses } from '../../src/ui/keptPresses.ts'

it('counts a press on a tile whose picture arrives before the button comes up', async () => {
  keepPresses(document)
  const tile = document.createElement('button')
  tile.style.cssText = 'position: fixed; inset: 0; width: 300px; height: 200px'
  document.body.append(tile)
  const heard: string[] = []
  for (const type of ['click', 'dblclick']) tile.addEventListener(type, () => heard.push(type))
  const mouse = (type: 'mousePressed' | 'mouseReleased', clickCount: number) =>
    cdp().send('Input.dispatchMouseEvent', { type, clickCount, x: 100, y: 100, button: 'left' })
  const fill = () => (tile.innerHTML = '<div style="height: 190px">Amazing Grace</div>')

  fill()
  for (const arrives of [false, true]) {
    for (const count of [1, 2]) {
      await mouse('mousePressed', count)
      if (arrives) fill()
      await mouse('mouseReleased', count)
    }
    await expect.poll(() => heard).toEqual(['click', 'click', 'dblclick'])
    heard.length = 0
  }
})
