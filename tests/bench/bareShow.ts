import { readFileSync } from 'node:fs'
import { createChromiumShell } from '../../host/shell/chromiumShell.ts'

const [userDataFolder, left, width, height, durationMs, ...photos] = process.argv.slice(2) as [string, ...string[]]

/** The least that a page can do to change between two photos: one quad with WebGL, two pictures without. */
const page = `<!doctype html><title>Bare</title><body style="margin:0;overflow:hidden"><canvas width=${width} height=${height}></canvas>
<script type="module">
const photos = await Promise.all([0, 1].map(async (at) => createImageBitmap(await (await fetch('/photo' + at)).blob())))
const canvas = document.querySelector('canvas')
const gl = canvas.getContext('webgl2', { antialias: false })
const pen = !gl && canvas.getContext('2d')
let draw = (share) => photos.forEach((photo, at) => {
  pen.globalAlpha = at ? share : 1
  pen.drawImage(photo, 0, 0, canvas.width, canvas.height)
})
if (gl) {
  const program = gl.createProgram()
  const stages = [
    [gl.VERTEX_SHADER, 'out vec2 uv; void main() { uv = vec2(gl_VertexID & 1, gl_VertexID >> 1); gl_Position = vec4(uv * vec2(2, -2) + vec2(-1, 1), 0, 1); }'],
    [gl.FRAGMENT_SHADER, 'precision highp float; in vec2 uv; uniform sampler2D a, b; uniform float share; out vec4 color; void main() { color = mix(texture(a, uv), texture(b, uv), share); }'],
  ]
  for (const [kind, text] of stages) {
    const shader = gl.createShader(kind)
    gl.shaderSource(shader, '#version 300 es\\n' + text)
    gl.compileShader(shader)
    gl.attachShader(program, shader)
  }
  gl.linkProgram(program)
  gl.useProgram(program)
  photos.forEach((photo, at) => {
    gl.activeTexture(gl.TEXTURE0 + at)
    gl.bindTexture(gl.TEXTURE_2D, gl.createTexture())
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, photo)
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR)
    gl.uniform1i(gl.getUniformLocation(program, 'ab'[at]), at)
  })
  draw = (share) => {
    gl.uniform1f(gl.getUniformLocation(program, 'share'), share)
    gl.drawArrays(gl.TRIANGLE_STRIP, 0, 4)
  }
}
let shown = 0
draw(shown)
onkeydown = () => {
  shown = 1 - shown
  const startedAt = performance.now()
  const frame = () => {
    const progress = ${durationMs} ? Math.min(1, (performance.now() - startedAt) / ${durationMs}) : 1
    draw(shown ? progress : 1 - progress)
    if (progress < 1) requestAnimationFrame(frame)
  }
  frame()
}
</script>`

const shell = await createChromiumShell({
  userDataFolder,
  pages: (request) => {
    const photo = photos[Number(/photo(\d)/.exec(request.path)?.[1])]
    const type = photo ? 'image/jpeg' : 'text/html; charset=utf-8'
    return { status: 200, headers: { 'content-type': type }, body: photo ? readFileSync(photo) : page }
  },
})
const bounds = { x: Number(left), y: 0, width: Number(width), height: Number(height) }
const win = await shell.open({ url: `${shell.ownOrigin}/`, bounds, frame: false, background: '#000000' })
await win.focus()
