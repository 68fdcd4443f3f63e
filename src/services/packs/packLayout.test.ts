import { expect, it } from 'vitest'
import { deliverablePathForKind, isFormerOutput, packOutputNames } from './packLayout.ts'

it('gives the outputs of no two files one path, and leaves those of other files where they always were', () => {
  const files = [
    { filename: 'Plans/Sunday.hesk', type: 'playlist' },
    { filename: 'Easter 2025.hesk', type: 'presentation' },
    { filename: 'Week 1/Café.hesk', type: 'presentation' },
    { filename: 'Sunday.hesk', type: 'presentation' },
    { filename: 'Пасха.hesk', type: 'presentation' },
    { filename: 'Рождество.hesk', type: 'presentation' },
    { filename: 'Гимн 1.hesk', type: 'presentation' },
    { filename: 'Песня 1.hesk', type: 'presentation' },
    { filename: 'Week 2/Café.hesk', type: 'presentation' },
    { filename: 'Week 2/Easter 2025.hesk', type: 'design' },
  ]
  const names = packOutputNames(files)
  const paths = files
    .slice(1)
    .map(({ filename, type }) =>
      deliverablePathForKind(type === 'design' ? 'imagesZipTitle' : 'pptx', names.get(filename)!),
    )
  expect(new Set(paths).size).toBe(paths.length)
  expect(paths).toEqual([
    'final/Easter_2025/Easter_2025.pptx',
    'final/Caf/Caf.pptx',
    'final/Sunday/Sunday.pptx',
    expect.stringMatching(/^final\/(-[\da-f]{8})\/\1\.pptx$/),
    expect.stringMatching(/^final\/(-[\da-f]{8})\/\1\.pptx$/),
    'final/_1/_1.pptx',
    expect.stringMatching(/^final\/(_1-[\da-f]{8})\/\1\.pptx$/),
    expect.stringMatching(/^final\/(Caf-[\da-f]{8})\/\1\.pptx$/),
    'final/Easter_2025/images-title.zip',
  ])
})

it.each([
  ['final/Easter/Easter.pptx', false],
  ['final/Easter/images-title.zip', false],
  ['psd/Easter_custom_9.zip', false],
  ['final/Staff_notes/Staff_notes.pptx', true],
  ['final/Staff_notes/images-notext.zip', true],
  ['final/images-title.zip', true],
  ['psd/Staff_notes_custom_9.zip', true],
  ['psd/_hd.zip', true],
  ['final/Staff_notes/read me.txt', false],
  ['psd/my_brushes.zip', false],
  ['exports/hd/Easter_Slide1_HD01.jpg', false],
  ['propresenter/Holy Week 2026_hd.probundle', false],
  ['propresenter/Holy Week 2026_custom_9.probundle', false],
  ['propresenter/Holy Week 2025_hd.probundle', true],
  ['propresenter/Holy Week 2025_custom_9.probundle', true],
  ['propresenter/Countdown.probundle', false],
])('tells whether %s was made of a file that is gone', (path, isFormer) => {
  const project = { name: 'Holy Week: 2026', files: [{ filename: 'Easter.hesk', type: 'design' }] }
  expect(isFormerOutput(path, project, ['hd', 'custom_9'])).toBe(isFormer)
})
