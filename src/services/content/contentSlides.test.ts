import { expect, it } from 'vitest'
import { resolveTextContent } from '../../text/resolveText.ts'
import { buildEventSlide } from './contentSlides.ts'

it('says all of an event in every format', () => {
  const fields = { name: 'Picnic', allDay: false, startDate: '2025-03-02', startTime: '13:00', location: 'Park' }
  const { variants } = buildEventSlide({ event: fields, formatIds: ['hd', 'portrait', 'none'] })
  expect(Object.keys(variants)).toEqual(['en.hd.main', 'en.portrait.main'])
  for (const { layers } of Object.values(variants)) {
    const words = layers.map(({ text }) => resolveTextContent(text?.content)).join('\n')
    for (const said of ['Picnic', 'Sunday, March 2', '1:00 PM', 'Park']) expect(words).toContain(said)
  }
})
