import { createHash } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './scripts/findPrograms.mjs'

/** Without the first two, a WebGPU canvas reads back as zeros. WebGL draws the same with all of them. */
const software = [
  '--enable-features=Vulkan',
  '--use-vulkan=swiftshader',
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  '--enable-unsafe-webgpu',
  '--use-webgpu-adapter=swiftshader',
]

// A cached module keeps the list of files that its import.meta.glob once found.
const globbed = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter((name) => /\.[a-z]+\.tsx?$/.test(name))
const cacheName = createHash('sha1').update(globbed.join()).digest('hex').slice(0, 12)

export default defineConfig({
  test: {
    experimental: { fsModuleCache: true, fsModuleCachePath: `.cache/vitest/${cacheName}` },
    projects: [
      {
        test: {
          name: 'unit',
          // Generous: a slow machine must not fail a sound test.
          testTimeout: 180_000,
          hookTimeout: 180_000,
          expect: { poll: { timeout: 10_000 } },
          include: ['{bridge,host,src,scripts}/**/*.test.{ts,tsx}'],
          setupFiles: ['tests/patience.ts'],
          environment: 'node',
          pool: 'threads',
          maxWorkers: 4,
        },
      },
      {
        test: {
          name: 'shell',
          include: ['tests/shell/**/*.test.ts'],
          environment: 'node',
          // Each file has a browser of its own, which draws in software.
          maxWorkers: 4,
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
      {
        // Packages may lie in a folder above this one.
        server: { fs: { strict: false } },
        // A package found only while a test runs makes its page load anew, and the test fail.
        optimizeDeps: { entries: ['src/main.ts', 'tests/pixels/**/*.test.ts'] },
        test: {
          name: 'pixels',
          include: ['tests/pixels/**/*.test.ts'],
          // Drawing is in software: several pages at once only slow each other down.
          fileParallelism: false,
          testTimeout: 30_000,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({ launchOptions: { executablePath: findChromium() ?? undefined, args: software } }),
            instances: [{ browser: 'chromium', viewport: { width: 1280, height: 720 } }],
          },
        },
      },
      {
        // Each file starts the real program, some more than once.
        test: {
          name: 'road',
          include: ['tests/road/**/*.test.ts'],
          environment: 'node',
          maxWorkers: 2,
          // Vitest wants projects with other numbers of workers to run in turn.
          sequence: { groupOrder: 1 },
          testTimeout: 120_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
})
