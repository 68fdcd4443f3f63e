import { expect, it } from 'vitest'
import type { Layer } from '../../src/layers/layer.ts'
import type { HeskFile } from '../../src/model/records.ts'
import { emptyFolder, openText, start, within, type Program } from './driver/index.ts'

const hymn = `Grace Hymn

Intro
[G] [C] [G]

Verse 1
[G]Amazing grace, how [C]sweet the sound
My well-beloved Lord has saved a wretch like me
I once was lost
But now am found

Chorus
Praise God`

async function begin(type: string, home = emptyFolder()): Promise<Program> {
  const app = await start({ home })
  await app.resize(1440, 900)
  await within(20, () => app.has(type))
  await app.press(type)
  await within(30, () => app.has('Theme: Stage'))
  return app
}
async function create(app: Program): Promise<void> {
  await app.press('Continue')
  await within(30, () => app.has('Save to'))
  await app.key('Enter')
}
async function retheme(app: Program, name: string): Promise<void> {
  await app.press('Theme')
  await app.press('Switch Theme...')
  await within(30, () => app.has(name))
  await app.press(name)
  await app.press('Re-theme')
}
const shows = (app: Program, text: string) =>
  app.run<boolean>(`document.body.innerText.includes(${JSON.stringify(text)})`)
const textsOf = ({ slides }: HeskFile): Layer[][] =>
  slides.map(({ variants }) => variants['en.hd.main']!.layers.filter(({ text }) => text?.content))

it('keeps a song’s slides and sheet in step through edits on both, a restart and other themes', async () => {
  const home = emptyFolder()
  let app = await begin('Song', home)
  const saved = () => app.json<HeskFile>('**/files/Grace Hymn.hesk')
  const words = () => textsOf(saved()).flatMap((texts) => texts.map(({ text }) => text!.content))
  await app.paste(hymn)
  await create(app)
  await within(30, () => saved().slides.length === 4)
  expect(words()[0]).toContain('well-beloved')
  expect(
    new Set(
      textsOf(saved())
        .flat()
        .map(({ text }) => text!.fittedFontSize ?? text!.fontSize),
    ).size,
  ).toBe(1)
  await retheme(app, 'Paper')
  await within(30, () => shows(app, '3 re-flowed'))
  await within(30, () => app.has('Theme: Paper'))

  await app.press('Slide 4: Chorus')
  await within(20, () => app.run<boolean>('document.activeElement.ariaLabel === "Song text"'))
  await app.key('End')
  await app.type(' above')
  await within(30, () => saved().slides[3]!.contentSource!.blocks!.at(-1)!.text === 'Praise God above')
  await app.press('Edit presentation')
  await within(30, () => app.has('Slide'))
  await app.pressTest('slide-tile', 3)
  await openText(app, [960, 520])
  await app.key('Mod+A')
  await app.type('I once was lost\nBut now am found\nWas blind')
  await app.key('Escape')
  await within(30, () => saved().slides.length === 5)
  expect(saved().slides.map(({ name }) => name)).toEqual([
    'Intro',
    'Verse 1 (1/3)',
    'Verse 1 (2/3)',
    'Verse 1 (3/3)',
    'Chorus',
  ])
  await app.key('Mod+Z')
  await within(30, () => saved().slides.length === 4)
  await app.key('Mod+Shift+Z')
  await within(30, () => saved().slides.length === 5)
  await app.quit()

  app = await start({ home })
  await within(30, () => app.has('Slide'))
  await retheme(app, 'Aurora')
  await within(30, () => shows(app, '4 re-flowed'))
  await app.press('Edit')
  await within(30, () => shows(app, 'Was blind'))
  await app.quit()
  expect(words().slice(1)).toEqual(['I once was lost\nBut now am found', 'Was blind', 'Praise God above'])
})

it('looks a psalm up without a network, and keeps an announcement’s details clear of the rest in every theme', async () => {
  const app = await begin('Scripture')
  const saved = () => app.json<HeskFile>('**/files/Psalm*.hesk')
  await app.type('Psalm 23\n')
  await within(30, () => shows(app, 'KJV'))
  await within(30, () =>
    app.run<boolean>('[...document.querySelectorAll("textarea")].some(({ value }) => value.includes("for ever"))'),
  )
  await create(app)
  await within(30, () => saved().slides.length > 2)
  const texts = textsOf(saved()).map((layers) => layers.map(({ text }) => text!.content as string))
  expect(texts.flatMap(([body]) => body!.match(/[¹²³⁴⁵⁶]/g) ?? []).join('')).toBe('¹²³⁴⁵⁶')
  expect(texts.map(([, reference]) => reference)).toEqual(
    texts.map(() => expect.stringMatching(/^Psalm 23:\d(-\d)? \(KJV\)$/) as string),
  )
  await within(30, () => app.has('Add slide'))

  await app.press('Add slide')
  await app.press('Add Announcement slide')
  await within(20, () => app.has('Location'))
  const fields = {
    Title: 'Harvest Supper',
    Location: 'Church hall',
    Details: 'Bring a dish to share. Children are welcome, and there will be games afterwards.',
    'Call to action': 'Sign up today',
  }
  for (const [label, value] of Object.entries(fields)) {
    await app.press(label)
    await app.type(value)
  }
  await app.key('Mod+Enter')
  for (const theme of ['Paper', 'Aurora']) {
    const before = JSON.stringify(saved())
    await within(30, () => textsOf(saved()).at(-1)!.length === 4)
    await retheme(app, theme)
    await within(30, () => saved().slides.at(-1)!.themeRef!.themeId !== /"themeId":"([^"]+)"/.exec(before)![1])
    const stack = textsOf(saved())
      .at(-1)!
      .toSorted((a, b) => a.y - b.y)
    expect(stack.map(({ text }) => text!.content)).toEqual(Object.values(fields))
    for (const [at, layer] of stack.slice(1).entries())
      expect(layer.y).toBeGreaterThan(stack[at]!.y + stack[at]!.height)
    expect(stack[2]!.text!.fills![0]!.color).toBe(stack[1]!.text!.fills![0]!.color)
  }
  await app.quit()
})
