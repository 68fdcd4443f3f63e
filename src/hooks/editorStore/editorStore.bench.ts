import { bench, describe } from 'vitest'
import { createTextLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { openDocument } from './documentFixture.ts'
import { box, openSlides, slideOf } from './storeFixture.ts'

const { getState } = useEditorStore
/** Half of them text, as on a busy slide. */
const manyLayers = (prefix: string): Layer[] =>
  Array.from({ length: 200 }, (_, index) => {
    const id = `${prefix}${index}`
    return index % 2
      ? box(id, { zIndex: index })
      : { ...createTextLayer(index, index, `Line ${index}`), id, zIndex: index }
  })
let count = 0

describe.each([false, true])('a slide of 200 layers, live collaboration %s', (isLive) => {
  const options = {
    time: 300,
    setup: () => {
      openSlides(['a', 'b'].map((id) => slideOf(id, { 'en.hd': manyLayers(id) })))
      openDocument({ isLive })
    },
  }
  const moveOne = () => getState().updateLayer('a1', { x: ++count })
  const endStep = () => {
    moveOne()
    getState().pushHistory(true)
  }
  const changeSlide = () => void getState().setActiveSlide(getState().activeSlideId === 'a' ? 'b' : 'a')
  bench('move one layer', moveOne, options)
  bench('move one layer and end the step', endStep, options)
  bench('go to another slide', changeSlide, options)
})
