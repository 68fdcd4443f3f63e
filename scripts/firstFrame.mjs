import { execFile } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { build } from 'vite'
import { root } from './prepare.mjs'

/** The editor's bar as text, drawn by the components that also draw it in the window. */
async function draw(outDir) {
  await build({
    root,
    configFile: false,
    // What loads on demand is never asked for here, and would be the whole program once more.
    plugins: [
      {
        name: 'nothing-on-demand',
        enforce: 'pre',
        resolveId: (id, _from, { kind }) => (kind === 'dynamic-import' ? { id, external: true } : null),
      },
    ],
    logLevel: 'error',
    ssr: { external: true },
    build: {
      ssr: true,
      outDir,
      copyPublicDir: false,
      rolldownOptions: {
        input: join(root, 'src/app/startup/firstFrame.tsx'),
        // The bar draws no generator.
        external: ['virtual:shader-modules'],
        output: { entryFileNames: '[name].js' },
      },
    },
  })
  // In a process of its own: the editor's modules keep timers.
  return (await promisify(execFile)(process.execPath, [join(outDir, 'firstFrame.js')])).stdout
}

async function drawInFolder() {
  const parent = join(root, '.build')
  mkdirSync(parent, { recursive: true })
  // Of its own: two builds can run at once.
  const folder = mkdtempSync(join(parent, 'first-frame-'))
  try {
    return await draw(folder)
  } finally {
    rmSync(folder, { recursive: true, force: true })
  }
}

/** The files of the editor's first screen. */
function firstScripts(bundle) {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
  const isFirst = ({ facadeModuleId }) => /\/src\/app\/(EditorPage|RootPage)\.tsx$/.test(facadeModuleId ?? '')
  const files = new Set(chunks.filter(isFirst).map((chunk) => chunk.fileName))
  for (const file of files) for (const next of bundle[file].imports) files.add(next)
  return Array.from(files)
}

/**
 * The editor's window shows its bar before the scripts have come, which then draw the same bar in its place.
 * They are asked for together with the page, not only once the first of them has run.
 */
export function firstFrame() {
  let drawing
  return {
    name: 'first-frame',
    apply: 'build',
    buildStart() {
      // Without it the window is only dark for a moment longer: no reason not to start.
      drawing = drawInFolder().catch((error) => {
        console.warn(`The window's first frame could not be drawn: ${error.message}`)
        return ''
      })
    },
    transformIndexHtml: {
      order: 'post',
      async handler(html, { bundle }) {
        const files = firstScripts(bundle).map((file) => `'/${file}'`)
        const bar = await drawing
        return html
          .replace('/* first scripts */', () => files.join(', '))
          .replace('<!-- first frame -->', () => `<div id="first-frame" inert>${bar}</div>`)
      },
    },
  }
}
