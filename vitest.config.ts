import { createHash } from 'node:crypto'
import { readdirSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig } from 'vitest/config'
import { findChromium } from './scripts/findPrograms.mjs'
import { pageScripts } from './scripts/pageScripts.mjs'
import { shaderModules } from './scripts/shaderModules.mjs'

/** Without the first two, a WebGPU canvas reads back as zeros. WebGL draws the same with all of them. */
const software = [
  '--enable-features=Vulkan',
  '--use-vulkan=swiftshader',
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  '--enable-unsafe-webgpu',
  '--use-webgpu-adapter=swiftshader',
]
/** A page without the camera's permission names itself by a name that nobody may look up here. */
const callsItself = ['--allow-loopback-in-peer-connection', '--use-fake-ui-for-media-stream']
const onlyLoopback = '--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.*'

// A cached module keeps the list of files that its import.meta.glob once found.
const globbed = readdirSync('src', { recursive: true, encoding: 'utf8' }).filter((name) =>
  /\.(?!test|bench)[a-z]+\.tsx?$/.test(name),
)
const cacheName = createHash('sha1').update(globbed.join()).digest('hex').slice(0, 12)

/** So many tests side by side that each has this many cores. */
const workersWith = (cores: number) => Math.max(1, Math.floor(availableParallelism() / cores))

/** A slow machine must not fail a sound test: the test's own limit ends what never comes. */
const patient = { poll: { timeout: 60_000 } }

export default defineConfig({
  test: {
    experimental: { fsModuleCache: true, fsModuleCachePath: `.cache/vitest/${cacheName}` },
    projects: [
      {
        plugins: [pageScripts()],
        test: {
          name: 'unit',
          testTimeout: 180_000,
          hookTimeout: 180_000,
          expect: patient,
          include: ['{bridge,host,src,scripts}/**/*.test.{ts,tsx}'],
          setupFiles: ['tests/lateMessages.ts', 'tests/patience.ts', 'tests/loopbackOnly.cjs'],
          environment: 'node',
          pool: 'threads',
          maxWorkers: workersWith(1),
        },
      },
      {
        test: {
          name: 'shell',
          include: ['tests/shell/**/*.test.ts'],
          expect: patient,
          setupFiles: ['tests/lateMessages.ts', 'tests/loopbackOnly.cjs'],
          environment: 'node',
          // Each file has a browser of its own, which draws in software.
          maxWorkers: workersWith(2),
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
      {
        plugins: [shaderModules()],
        // Packages may lie in a folder above this one.
        server: { fs: { strict: false } },
        // A package found only while a test runs makes its page load anew, and the test fail.
        optimizeDeps: { entries: ['src/main.ts', 'tests/pixels/**/*.test.ts'] },
        test: {
          name: 'pixels',
          include: ['tests/pixels/**/*.test.ts'],
          expect: patient,
          setupFiles: ['tests/patience.ts'],
          // Drawing is in software: several pages at once only slow each other down.
          fileParallelism: false,
          testTimeout: 300_000,
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findChromium() ?? undefined,
                args: [...software, onlyLoopback, ...callsItself],
              },
            }),
            instances: [{ browser: 'chromium', viewport: { width: 1280, height: 720 } }],
          },
        },
      },
      {
        // Each file starts the real program, some more than once.
        test: {
          name: 'road',
          include: ['tests/road/**/*.test.ts'],
          expect: patient,
          setupFiles: ['tests/lateMessages.ts'],
          environment: 'node',
          maxWorkers: Math.max(2, workersWith(4)),
          // Vitest wants projects with other numbers of workers to run in turn.
          sequence: { groupOrder: 1 },
          testTimeout: 600_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
})
