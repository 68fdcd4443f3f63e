import { expect, it } from 'vitest'
import { createFill } from '../../../fills/createFill.ts'
import { createImageLayer, createTextLayer } from '../../../layers/factories.ts'
import { assessLayerFidelity } from '../snapshot/fidelity.ts'
import type { LiveSnapshot } from '../snapshot/records.ts'
import { withoutLocalAddresses } from './localAddresses.ts'

const size = { width: 1920, height: 1080 }
const photo = (src: string) => createImageLayer(src, size, size)

it('sends no address of this computer, and leaves words alone that look like one', () => {
  const local = ['hesk-asset://local/Users/ann/a.png', 'blob:x', '../assets/b.png', '/Users/ann/c.png']
  const layers = [...local, 'https://store.example/d.png']
    .map(photo)
    .concat(createTextLayer(0, 0, 'Data: what it tells us'))
  const snapshot = { slides: [{ id: 'one', variants: { 'en.hd.main': { layers } } }] } as unknown as LiveSnapshot
  const sent = JSON.stringify(withoutLocalAddresses(snapshot))
  expect(local.filter((address) => sent.includes(address))).toEqual([])
  expect(sent).toContain('https://store.example/d.png')
  expect(sent).toContain('Data: what it tells us')
})

it('leaves a plain photo to the screen, and names why one with an effect is drawn here', () => {
  const plain = photo('https://store.example/d.png')
  const withEffect = { ...plain, shape: { ...plain.shape!, fills: [...plain.shape!.fills!, createFill('pixelate')] } }
  expect(assessLayerFidelity(plain, 'tv').reasons).toEqual([])
  expect(assessLayerFidelity(withEffect, 'tv').reasons).not.toEqual([])
})
