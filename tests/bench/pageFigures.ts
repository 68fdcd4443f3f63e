import { chromium } from 'playwright'
import { createServer } from 'vite'
import { findChromium } from '../../scripts/findPrograms.mjs'

/** Runs a function of a page's module in Chromium, drawing in software, and prints the figures that it answers. */
export async function printPageFigures(module: string, measure: string): Promise<void> {
  const server = await createServer({
    server: { port: 0, fs: { strict: false } },
    logLevel: 'error',
    // Packages found only while the page runs would make it load anew.
    optimizeDeps: { entries: [module] },
    cacheDir: '.build/bench',
  })
  const browser = await chromium.launch({
    executablePath: findChromium() ?? undefined,
    args: ['--use-angle=swiftshader', '--enable-unsafe-swiftshader', '--js-flags=--expose-gc'],
  })
  try {
    await server.listen()
    const page = await browser.newPage()
    await page.route('**/bench', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
    await page.goto(`${server.resolvedUrls!.local[0]}bench`)
    const figures = await page.evaluate(
      async ([path, name]) => {
        const functions = (await import(path!)) as Record<string, () => Promise<Record<string, number>>>
        return functions[name!]!()
      },
      [`/${module}`, measure],
    )
    console.table(figures)
  } finally {
    await browser.close()
    await server.close()
  }
}
