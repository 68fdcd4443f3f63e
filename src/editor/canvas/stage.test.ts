import { expect, it } from 'vitest'
import { coveredByPanels } from '../../hooks/editorStore/canvasSlice.ts'
import { createFrameLayer } from '../../layers/factories.ts'
import { box } from '../../hooks/editorStore/storeFixture.ts'
import { getLayerFrame, placeLayers, stageRect, clientToDesign } from './stage.ts'

const design = { width: 1920, height: 1080 }

it.each([
  ['between the panels', { leftPanelWidth: 240, rightPanelOpen: true }, { x: 0, y: 0, zoom: 0.5 }, [318, 240]],
  ['moved by the camera', { leftPanelWidth: 240 }, { x: 100, y: -20, zoom: 0.5 }, [434, 250]],
  ['in a window narrower than its panels', { leftPanelWidth: 2000 }, { x: 0, y: 0, zoom: 1 }, [1136.5, -30]],
])('the slide stands %s', (_name, panels, camera, expected) => {
  const viewport = { width: 1592, height: 1020 }
  const { x, y } = stageRect({ viewport, design, camera, covered: coveredByPanels(panels) })
  expect([x, y]).toEqual(expected)
})

it('finds the point of the slide under the pointer', () => {
  expect(clientToDesign(300, 150, { left: 100, top: 50 }, 0.5)).toEqual({ x: 400, y: 200 })
})

const rounded = (values: object) => Object.values(values).map((value: number) => Math.round(value))

it('places what lies in frames and groups as it is drawn', () => {
  const frame = {
    ...createFrameLayer({ x: 100, y: 100, width: 400, height: 200, existingLayers: [] }),
    id: 'f',
    zIndex: 0,
  }
  const row = { ...frame, id: 'row', frame: { ...frame.frame!, layout: 'auto-row', gap: 10 } }
  const layers = [
    { ...frame, rotation: 90 },
    row,
    box('turned', { parentId: 'f', x: 0, y: 0, width: 100, height: 50 }),
    box('first', { parentId: 'row', x: 7, y: 7, width: 50, height: 50 }),
    box('second', { parentId: 'row', x: 7, y: 7, width: 50, height: 50, zIndex: 1 }),
    box('g', { type: 'group', x: 999, width: 1 }),
    box('in group', { parentId: 'g', x: 10, y: 20, width: 30, height: 40 }),
    box('pivoted', { x: 50, y: 60, width: 100, height: 40, pivotOverride: { x: 10, y: 20 }, rotation: 30 }),
  ]
  const frameOf = (id: string) =>
    rounded(
      getLayerFrame(
        layers.find((layer) => layer.id === id)!,
        layers,
      ),
    )
  // The frame turns about (300, 200), so its corner stands at (400, 0).
  expect(frameOf('turned')).toEqual([325, 25, 100, 50, 90, 375, 50])
  expect(frameOf('second').slice(0, 2)).toEqual([160, 100])
  expect(frameOf('g').slice(0, 4)).toEqual([10, 20, 30, 40])
  expect(frameOf('pivoted')).toEqual([40, 40, 100, 40, 30, 50, 60])
  expect(placeLayers(layers)).toBe(placeLayers(layers))
})
