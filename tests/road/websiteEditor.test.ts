import { expect, it } from 'vitest'
import { startMakerCatalogue } from '../services/makerCatalogue.ts'
import { createSiteApiStandIn, sampleSiteData } from '../services/siteApi.ts'
import { keepPicture } from './driver/designing.ts'
import { dialogsGone, emptyFolder, start, within, type Program } from './driver/index.ts'
import { retype, signInAsAnn } from './driver/staff.ts'

const shows = (app: Program, words: string) => within(30, () => app.has(words))
async function choose(app: Program, field: string, words: string): Promise<void> {
  await app.press(field)
  await within(20, () =>
    app.run<boolean>(
      `document.activeElement.closest('.MuiModal-root') && document.activeElement.localName === 'input'`,
    ),
  )
  await app.type(`${words}\n`)
  await dialogsGone(app)
}
async function publish(app: Program): Promise<string[]> {
  await app.press('Publish')
  await shows(app, 'Publish the website?')
  const lines = await app.run<string[]>(
    `Array.from(document.querySelectorAll('[role=dialog] li'), (line) => line.innerText)`,
  )
  await keepPicture(app, 'website-publish')
  await app.key('Enter')
  await dialogsGone(app)
  return lines
}

async function curate(app: Program): Promise<void> {
  await choose(app, 'Featured pack', 'adv')
  await app.press('Section')
  await retype(app, 'Name', 'Winter')
  await app.press('Row')
  await choose(app, 'Query kind', 'with a tag')
  await choose(app, 'Tag', 'winter')
  await shows(app, '2 packs')
  await keepPicture(app, 'website-rows')
  await app.press('Pack details')
  await app.press('Frost')
  await retype(app, 'Description', '<p onclick="x()">Cold<img src=x onerror="x()"></p>')
  await app.press('Hide from the site')
  await keepPicture(app, 'website-packs')
  await app.press('Pages')
  await app.press('Page')
  await app.type('Giving')
  await retype(app, 'Address (slug)', 'give')
  await app.press('Add page')
  await retype(app, 'Body (Markdown)', '# Thank you')
  await shows(app, 'Thank you')
  await app.press('Menu & footer')
  await app.press('Link')
  await retype(app, 'Link of New link', '/give/')
  await keepPicture(app, 'website-menu')
}

it(
  'curates the site, publishes, rolls back, meets a colleague’s publish, and goes live',
  { timeout: 600_000 },
  async () => {
    const home = emptyFolder()
    const catalogue = await startMakerCatalogue(home)
    const { site, answers, publish: publishAs } = createSiteApiStandIn(sampleSiteData)
    Object.assign(catalogue.answers, answers, { '/api/site/staff': { staff: true } })
    let app = await start({ home, env: catalogue.env, displays: ['1440x900'] })
    await signInAsAnn(app)
    await app.key('Mod+,')
    for (const name of ['Developer', 'Unreleased editors', 'Close', 'Website']) await app.press(name)
    await shows(app, 'Starting from the site as it is today')
    expect(await publish(app)).toEqual([])
    await shows(app, 'Published. The site is live.')
    const asItWas = site.curation

    await curate(app)
    expect(await publish(app)).toEqual([
      'Featured pack changed',
      '1 section added: Winter',
      '1 row changed',
      '1 pack overridden, 1 newly hidden',
      '1 page added: Giving',
      'Footer links changed',
    ])
    // The first publish ended with the same words.
    await within(
      30,
      async () =>
        site.builds.length > 1 && site.builds[0]!.status === 'live' && (await app.has('Published. The site is live.')),
    )
    expect(site.curation).toMatchObject({
      home: { featured: { pack: 2 } },
      sections: [{}, { rows: [{ query: { query: 'byTag', tag: 'winter' } }] }],
      packs: { 3: { hidden: true, descriptionHtml: '<p>Cold</p>' } },
      nav: { footer: [{}, { href: '/give/' }] },
    })
    await app.press('History')
    await shows(app, 'Was live · Ann')
    await keepPicture(app, 'website-history')
    await app.run(`Array.from(document.querySelectorAll('[role=dialog] li button')).at(-1).focus()`)
    await app.key('Enter')
    await app.press('Roll back')
    await shows(app, 'Rolled back.')
    expect(site.curation).toEqual(asItWas)
    await expect.poll(() => app.has('Winter')).toBe(false)

    await choose(app, 'Featured pack', 'frost')
    await app.quit()
    publishAs({ ...(asItWas as object), pages: [] }, 'Ben')
    app = await start({ home, env: catalogue.env, displays: ['1024x600'] })
    await app.press('Website')
    await shows(app, 'Frost')
    await publish(app)
    await shows(app, 'Reload')
    await keepPicture(app, 'website-conflict')
    expect(site.builds[0]!.by).toBe('Ben')

    await app.press('Live event')
    await retype(app, 'YouTube video id', 'https://video.example/watch?v=abc')
    await app.press('Go live…')
    await shows(app, 'A YouTube video id is letters, numbers, - and _ (not the full link).')
    await keepPicture(app, 'website-live')
    await retype(app, 'YouTube video id', 'abc-1')
    await app.press('Go live…')
    await shows(app, 'Go live now?')
    expect(site.live).toBeNull()
    await app.press('Go live')
    await shows(app, 'Saved. The live page updates within seconds.')
    expect(site.live).toMatchObject({ videoId: 'abc-1', isLive: true })
    await app.quit()
  },
)
