import { chromium } from 'playwright'
import { createServer } from 'vite'
import { findChromium } from '../../../scripts/findPrograms.mjs'

const server = await createServer({
  server: { port: 0, fs: { strict: false } },
  logLevel: 'error',
  // Packages found only while the page runs would make it load anew.
  optimizeDeps: { entries: ['src/renderer/bench/enginePage.ts'] },
  cacheDir: '.build/bench',
})
const browser = await chromium.launch({
  executablePath: findChromium() ?? undefined,
  args: ['--use-angle=swiftshader', '--enable-unsafe-swiftshader'],
})
try {
  await server.listen()
  const page = await browser.newPage()
  await page.route('**/bench', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
  await page.goto(`${server.resolvedUrls!.local[0]}bench`)
  const figures = await page.evaluate(async (path) => {
    const module = (await import(path)) as typeof import('./enginePage.ts')
    return module.measureEngine()
  }, '/src/renderer/bench/enginePage.ts')
  console.table(figures)
} finally {
  await browser.close()
  await server.close()
}
