import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { chromium, type Locator } from 'playwright'
import sharp from 'sharp'
import { expect, it, onTestFinished } from 'vitest'
import { findChromium } from '../../scripts/findPrograms.mjs'
import { createFill } from '../../src/fills/createFill.ts'
import { rectLayer } from '../../src/content/layouts/defaultLayers.ts'
import type { HeskFile } from '../../src/model/records.ts'
import { createSiteDesign, siteFormat } from '../../src/website/components/siteDesigns.ts'
import { startMakerCatalogue } from '../services/makerCatalogue.ts'
import { Stored } from '../services/makerService.ts'
import { dialogsGone, emptyFolder, start, within, type Program } from './driver/index.ts'
import { keepPicture, middleOf } from './driver/designing.ts'
import { Picture } from './driver/picture.ts'
import { retype, signInAsAnn } from './driver/staff.ts'

const longTitle = 'Advent: The Light That Shines In The Darkness For All Nations'
const patience = 300

/** Two packs with a cover, and one with a design of its own in two formats. */
async function startCatalogue(home: string) {
  const catalogue = await startMakerCatalogue(home)
  const cover = async (background: string) => {
    const bytes = await sharp({ create: { width: 64, height: 36, channels: 3, background } })
      .png()
      .toBuffer()
    catalogue.answers[`/${background}.png`] = new Stored(bytes, { 'content-type': 'image/png' })
    return `${catalogue.address}/${background}.png`
  }
  const square = (x: number) => [
    {
      ...rectLayer({ name: 'Square', x, y: 0, width: 400, height: 400, zIndex: 0 }, undefined, [
        createFill('color', { color: '#ffff00' }),
      ]),
      id: 'square',
    },
  ]
  const layouts = [
    { format: siteFormat('hd', 'HD', 1920, 1080), layers: square(0) },
    { format: siteFormat('square', 'Square', 1080, 1080), layers: square(680) },
  ]
  Object.assign(catalogue.answers, {
    '/api/site/staff': { staff: true },
    '/vty-content/lent/project.hesk': { files: [{ filename: 'Lent.hesk', type: 'design' }] },
    '/vty-content/lent/files/Lent.hesk': createSiteDesign('Lent', layouts),
    '/wp-json/vty/v1/catalog': [
      { slug: 'easter', name: 'Easter', thumbnailUrl: await cover('red'), updatedAt: '2026-03-01' },
      { slug: 'advent', name: longTitle, designer: 'Ben', thumbnailUrl: await cover('blue'), updatedAt: '2026-02-01' },
      { slug: 'lent', name: 'Lent', updatedAt: '2026-01-01' },
    ].map((pack) => ({ ...pack, contentHints: ['designs'] })),
  })
  return catalogue
}

async function openBrowser() {
  const browser = await chromium.launch({
    executablePath: findChromium()!,
    args: ['--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE 127.0.0.1'],
  })
  onTestFinished(() => browser.close())
  const page = await browser.newPage({ viewport: { width: 1280, height: 1300 }, reducedMotion: 'reduce' })
  const complaints: string[] = []
  page
    .on('console', (message) => complaints.push(message.text()))
    .on('pageerror', (error) => complaints.push(error.message))
  return { browser, page, complaints }
}
async function colourOf(element: Locator, across: number, down: number) {
  const picture = await Picture.read(await element.screenshot())
  return picture
    .at(picture.width * across, picture.height * down)
    .map((part) => Math.round(part / 255))
    .join('')
}

async function run(app: Program, button: string, outcome: string): Promise<string> {
  if (!(await app.has('Dry run'))) {
    await app.key('Mod+,')
    await app.press('Site Components')
  }
  await app.press(button)
  await within(patience, async () => (await app.has(outcome)) && !(await app.has('Sweeping…')))
  return app.run<string>(`document.querySelector('[role=dialog]').innerText`)
}

async function makePage(app: Program): Promise<void> {
  for (const name of ['File', 'New', 'Page']) await app.press(name)
  await within(30, () => app.has('Rename Page'))
  await app.press('Properties')
  await retype(app, 'Route', '/give')
  const picks = [
    ['Text'],
    ['Hero from a design', 'Wide Banner'],
    ['Repeater row from a frame', 'Featured Row', 'Featured Row'],
  ]
  for (const names of picks) {
    for (const name of ['Add section', ...names]) await app.press(name)
    await dialogsGone(app)
  }
  await app.click(await middleOf(app, '[aria-label=Text] [title="Move down"]'))
  const stored = () =>
    app.json<HeskFile & { page: { sections: { kind: string }[] } }>('**/Site Components/files/Page.hesk')
  await within(
    30,
    () =>
      stored()
        .page.sections.map(({ kind }) => kind)
        .join() === 'design,text,repeater',
  )
  await within(30, () => Object.values(stored().slides[0]!.variants)[0]!.layers.some(({ id }) => id === 's1_text'))
  expect(Object.values(stored().slides[0]!.variants)[0]!.canvasSize).toEqual({ width: 1920, height: 1080 })
  // The first pack's red cover: in the banner, and in the first card below the stored canvas.
  await within(30, async () => {
    const slide = await app.picture('Slide')
    return (
      [0.1, 0.65].every((down) => slide.at(slide.width * 0.15, slide.height * down)[0] > 200) &&
      slide.height / slide.width > 0.7
    )
  })
}

/** On the disk, as a colleague's editor would. */
function recolourCard(home: string): void {
  const path = join(home, 'Documents/Hesk Editor/Projects/Site Components/files/Pack Card.hesk')
  writeFileSync(path, readFileSync(path, 'utf8').replaceAll('#101010', '#00c000'))
}

it(
  'designs the website, publishes it whole or not at all, and visitors find their way',
  { timeout: 900_000 },
  async () => {
    const home = emptyFolder()
    const catalogue = await startCatalogue(home)
    const app = await start({ home, env: catalogue.env })
    await signInAsAnn(app)
    for (const name of ['File', 'New', 'Site Components...']) await app.press(name)
    await within(patience, () => app.has('Created Site Components'))
    const { files } = app.json<{ files: { filename: string }[] }>('**/Projects/Site Components/project.hesk')
    expect(files.map(({ filename }) => filename).join()).toBe(
      'Pack Card.hesk,Wide Banner.hesk,Hero.hesk,Nav.hesk,Featured Row.hesk,Home.hesk',
    )
    await makePage(app)
    await keepPicture(app, 'site-page')

    expect(await run(app, 'Dry run', 'What would publish')).toContain('3 packs · 3 to render · 0 unchanged')
    await within(patience, () => app.has('Poured preview'))
    expect(catalogue.uploaded()).toEqual([])
    await run(app, 'Publish', 'Published')
    await keepPicture(app, 'site-panel')
    const kinds = catalogue
      .uploaded()
      .map((path) => (path === 'site.json' ? 'list' : path.endsWith('.html') ? 'page' : 'part'))
    expect(kinds.filter((kind, at) => kind !== kinds[at - 1])).toEqual(['part', 'page', 'list'])

    const { browser, page, complaints } = await openBrowser()
    const site = `${catalogue.address}/vty-content/site`
    const cards = page.locator('.tile-link')
    await page.goto(`${site}/index.html`)
    await page.waitForSelector('body[data-ready]')
    await expect
      .poll(async () => [await colourOf(cards.nth(0), 0.5, 0.3), await colourOf(cards.nth(1), 0.5, 0.3)])
      .toEqual(['100', '001'])
    expect(await colourOf(page.locator('.hero'), 0.9, 0.5)).toBe('100')
    expect(await cards.nth(1).innerText()).toContain(`${longTitle}\nBy Ben`)
    expect(
      await cards
        .nth(1)
        .getByText(longTitle)
        .evaluate((title) => title.scrollHeight - title.clientHeight),
    ).toBeLessThan(3)
    expect(await colourOf(cards.nth(2), 0.1, 0.15)).toBe('110')
    await page.getByRole('button', { name: /Square/ }).click()
    await expect
      .poll(async () => [await colourOf(cards.nth(2), 0.1, 0.15), await colourOf(cards.nth(2), 0.7, 0.3)])
      .toEqual(['000', '110'])

    const nav = (name: string) => page.getByRole('navigation').getByRole('link', { name }).click()
    await nav('Search')
    await page.waitForSelector('body[data-ready]')
    await page.getByLabel('Search packs').fill('ea')
    expect(await page.locator('.tile-caption').allInnerTexts()).toEqual(['Easter'])
    await page.getByLabel('Add to Favourites').click()
    await nav('Favourites')
    await expect.poll(() => colourOf(cards.first(), 0.5, 0.3)).toBe('100')
    await nav('Account')
    await page.setViewportSize({ width: 390, height: 800 })
    await nav('Home')
    await page.getByText('with new packs every week').waitFor()
    const plain = await browser.newPage({ javaScriptEnabled: false })
    await plain.goto(`${site}/p/give.html`)
    expect(await plain.locator('main').innerText()).toMatch(/Write something here\..*Easter.*By Ben/s)
    expect(complaints).toEqual([])

    expect(await run(app, 'Publish', '3 packs · 0 to render · 3 unchanged')).not.toContain('wep')
    await app.press('Open in Browse')
    await within(30, () => app.has('Published · 3 packs · just now'))
    await within(30, () => app.run<boolean>(`document.querySelectorAll('li .dtile').length === 3`))
    await keepPicture(app, 'site-browse')

    recolourCard(home)
    const cardGround = async () => (
      await page.goto(`${site}/p/index.html`, { waitUntil: 'networkidle' }),
      colourOf(cards.first(), 0.9, 0.97)
    )
    catalogue.faults.refusedUpload = /packs\/advent\/card/
    expect(await run(app, 'Publish', 'Stopped')).toMatch(
      /left on its previous version.*S3 refused packs\/advent.*Access Denied/s,
    )
    expect(await cardGround()).toBe('000')
    catalogue.faults.refusedUpload = null
    expect(await run(app, 'Publish', 'Published')).toMatch(/Swept \d+ files · CDN invalidated/)
    const visitor = await openBrowser()
    for (const name of ['give', 'index'])
      await visitor.page.goto(`${site}/p/${name}.html`, { waitUntil: 'networkidle' })
    await expect.poll(() => colourOf(visitor.page.locator('.tile-link').first(), 0.9, 0.97)).toBe('010')
    await visitor.page.goto(`${site}/p/search.html`)
    await visitor.page.getByLabel('Search packs').fill('designs')
    await expect.poll(() => colourOf(visitor.page.locator('.tile-link').nth(2), 0.1, 0.15)).toBe('110')
    expect([...complaints, ...visitor.complaints]).toEqual([])
    await app.quit()
  },
)
