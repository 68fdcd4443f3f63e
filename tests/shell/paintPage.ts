import { join } from 'node:path'
import { build } from 'vite'
import type { AddressHandler } from '../../host/shell/shell.ts'
import { root } from '../../scripts/prepare.mjs'

/** Paints red above half-clear blue into every band; with "#moving" as often as it may. */
const script = `
  import { BandCapture, findPaintRoad } from '${join(root, 'src/presenting/output/capture/bandCapture.ts')}'
  const road = findPaintRoad()
  for (let band = 0; band < road.bands; band++) {
    const canvas = Object.assign(document.createElement('canvas'), { width: road.width - 2, height: road.height })
    const gl = canvas.getContext('webgl2', { antialias: false })
    let isWanted = true
    const capture = new BandCapture(road, band, () => (isWanted = true))
    const paint = () => {
      scheduler.postTask(paint, { delay: 1 })
      if (!isWanted || !capture.mayPaint()) return
      isWanted = location.hash === '#moving'
      gl.disable(gl.SCISSOR_TEST)
      gl.clearColor(1, band, 0, 1)
      gl.clear(gl.COLOR_BUFFER_BIT)
      gl.enable(gl.SCISSOR_TEST)
      gl.scissor(0, 0, road.width, road.height / 2)
      gl.clearColor(0, 0, 0.4, 0.4)
      gl.clear(gl.COLOR_BUFFER_BIT)
      capture.read(canvas)
    }
    paint()
  }`

/** A page that uses the real sending end of the paint road. At "/without-file" its worker gets no file. */
export async function buildPaintPage(): Promise<AddressHandler> {
  const plugin = {
    name: 'page',
    resolveId: (id: string) => (id === 'page' ? id : null),
    load: (id: string) => (id === 'page' ? script : null),
  }
  const rolldownOptions = { input: 'page', output: { entryFileNames: 'page.js' } }
  const built = await build({
    root,
    configFile: false,
    logLevel: 'error',
    plugins: [plugin],
    build: { write: false, rolldownOptions },
  })
  const files = 'output' in built ? built.output : []
  let refusal = ''
  return ({ path }) => {
    const file = files.find(({ fileName }) => fileName === path)
    if (file) {
      const text = 'code' in file ? file.code : Buffer.from(file.source).toString()
      return { status: 200, headers: { 'content-type': 'text/javascript' }, body: refusal + text }
    }
    if (path !== 'favicon.ico')
      refusal = path === 'without-file' ? 'navigator.storage.getDirectory = () => Promise.reject();' : ''
    return {
      status: 200,
      headers: { 'content-type': 'text/html' },
      body: '<!doctype html><script type="module" src="/page.js"></script>',
    }
  }
}
