import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, it } from 'vitest'
import { elementsOf, played, textSlide } from '../../src/services/proPresenter/presentationFixture.ts'
import { ProPresenterImporter } from '../../src/services/proPresenter/reading/ProPresenterImporter.ts'
import { Presentation } from '../../src/services/proPresenter/schema/presentation.ts'
import { buildProPresenterPresentation } from '../../src/services/proPresenter/writing/buildPresentation.ts'
import { startProPresenter } from '../services/proPresenter.ts'
import { emptyFolder, start, within, writeWords } from './driver/index.ts'

const patience = 30
const lettersOf = ({ cues }: Presentation) =>
  elementsOf(cues[0]!)
    .map(({ text }) => new TextDecoder().decode(text?.rtfData))
    .join()

it('edits a song of the ProPresenter library, saves it back, and exports it as a bundle', async () => {
  const home = emptyFolder()
  const library = join(home, 'Documents/ProPresenter/Libraries/Songs')
  const [path, picture, bundle] = [
    join(library, 'Grace.pro'),
    join(library, 'green.png'),
    join(home, 'Downloads/Grace.probundle'),
  ]
  mkdirSync(library, { recursive: true })
  await sharp({ create: { width: 16, height: 9, channels: 3, background: '#008000' } }).toFile(picture)
  const textLayers = [{ text: 'Amazing', fontFamily: 'Inter-Bold', fontSize: 200, height: 300 }]
  const slides = [textSlide('Verse', '', { textLayers, backgroundMedia: { absolutePath: picture } })]
  writeFileSync(path, buildProPresenterPresentation({ name: 'Grace', uuid: 'U1', slides, musicKey: 'G' }))
  const { port } = await startProPresenter([{ uuid: 'U1', name: 'Grace', path }])

  const app = await start({ home })
  await within(patience, () => app.has('Untitled'))
  await app.key('Mod+,')
  await app.press('ProPresenter settings')
  await app.press('ProPresenter port')
  await app.key('Mod+A')
  await app.type(String(port))
  await app.key('Enter')
  await within(patience, () => app.has('Disconnect ProPresenter'))
  await app.press('Close')
  await app.press('File')
  await app.press('ProPresenter Library')
  await app.press('Browse ProPresenter Library...')
  await within(patience, () => app.has('Grace'))
  await app.press('Grace')
  await within(patience, () => app.has('Rename Grace'))

  await writeWords(app, [300, 600, 900, 200], 'grace')
  await app.key('Escape')
  await app.key('Mod+S')
  const saved = () => Presentation.decode(readFileSync(path))
  await within(patience, () => played(saved())[0] === 'Verse:grace+Amazing')
  expect([saved().uuid!.string, saved().musicKey]).toEqual(['U1', 'G'])
  // ProPresenter knows a font by the name of its single face, and the editor by its family.
  expect(lettersOf(saved())).toContain('Inter-Bold')
  expect(saved().cues[0]!.actions[0]!.media!.element!.url!.absoluteString).toMatch(/green\.png$/)

  await app.press('File')
  await app.press('Export')
  await app.press('Export to ProPresenter...')
  await within(patience, () => app.has('Change…'))
  await app.press('All slides')
  await app.press('Export')
  await within(patience, async () => existsSync(bundle) && !(await app.has('Change…')))
  const { assets, presentation } = await ProPresenterImporter.import(readFileSync(bundle))
  expect(played(presentation!)).toEqual(['Verse:grace+Amazing'])
  expect(lettersOf(presentation!)).toContain('Inter-Bold')
  // The words are ProPresenter's to draw: the picture behind them has none.
  const [red, green] = (await sharp(await [...assets.values()][0]!.bytes()).stats()).channels
  expect([red!.max < 20, green!.min > 100]).toEqual([true, true])
  await app.quit()
})
