import { execFile } from 'node:child_process'
import { createReadStream } from 'node:fs'
import { stat } from 'node:fs/promises'
import { request } from 'node:http'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { WebSocket, WebSocketServer } from 'ws'
import { findFfmpeg } from '../../scripts/findPrograms.mjs'
import type { ChromiumShell } from '../../host/shell/chromiumShell.ts'
import type { AddressHandler } from '../../host/shell/shell.ts'
import { openPage, startOutside, startShell, temporaryFolder, until } from './program.ts'

const red = '<svg xmlns="http://www.w3.org/2000/svg" width="8" height="8"><rect width="8" height="8" fill="red"/></svg>'
const seen: { url?: string; headers: Record<string, unknown>; body: string }[] = []
let shell: ChromiumShell
let outside: string
let folder: string
const served = new Set<string>()
let socketOrigin: string | undefined

/** As much of a media server as a video needs to seek. */
const serveFile: AddressHandler = async ({ path, headers }) => {
  const file = join(folder, path)
  const { size } = await stat(file)
  const [, first = '0', last = ''] = /^bytes=(\d+)-(\d*)$/.exec(String(headers.range)) ?? []
  const start = Number(first)
  const end = last ? Number(last) : size - 1
  const range = { 'content-range': `bytes ${start}-${end}/${size}`, 'content-length': String(end - start + 1) }
  const type = { 'content-type': 'video/mp4', 'accept-ranges': 'bytes' }
  return { status: 206, headers: { ...type, ...range }, body: createReadStream(file, { start, end }) }
}

/** A minute of video in 200 MB, whose left half is as bright as the second it shows. */
async function makeVideo(path: string): Promise<void> {
  const brighter = `geq=lum='if(lt(X,160),16+N/10*3.6,16)':cb=128:cr=128`
  const source = ['-f', 'lavfi', '-i', `color=black:size=320x180:rate=10:duration=60,${brighter}`]
  const rate = ['-b:v', '28M', '-minrate', '28M', '-maxrate', '28M', '-bufsize', '28M']
  const filled = ['-c:v', 'libx264', '-g', '10', '-x264-params', 'nal-hrd=cbr:filler=1', ...rate]
  await promisify(execFile)(findFfmpeg()!, ['-v', 'error', ...source, ...filled, path])
}

beforeAll(async () => {
  folder = await temporaryFolder()
  outside = await startOutside(async (incoming, response) => {
    let body = ''
    for await (const part of incoming) body += String(part).length > 100 ? String(part).length : String(part)
    seen.push({ url: incoming.url, headers: incoming.headers, body })
    if (incoming.url === '/moved') return void response.writeHead(307, { location: '/data' }).end()
    const isPicture = incoming.url === '/picture'
    response.writeHead(200, { 'content-type': isPicture ? 'image/svg+xml' : 'text/plain', 'set-cookie': 'theirs=1' })
    response.end(isPicture ? red : 'data')
  })
  shell = await startShell(
    {},
    {
      outsideSilenceMs: 10_000,
      originFor: (address) => (address.startsWith('ws') ? 'https://wanted.example' : undefined),
    },
  )
  shell.serve('/@asset/', (asked) => {
    served.add(asked.path)
    if (!asked.path.endsWith('.svg')) return serveFile(asked)
    return { status: 200, headers: { 'content-type': 'image/svg+xml' }, body: red }
  })
})
afterAll(() => shell?.end())

/** What a page may do with a picture or a video frame: look at its colours. */
const readColour = `(image, x = 4) => {
  const canvas = new OffscreenCanvas(320, 180), context = canvas.getContext('2d')
  context.drawImage(image, 0, 0)
  return Array.from(context.getImageData(x, 4, 1, 1).data)
}`

test('nobody reaches the program from outside its own pages', async () => {
  const ask = (path: string, headers: Record<string, string>) =>
    new Promise<number | undefined>((resolve, reject) => {
      const asked = request({ port: shell.port, path, headers: { host: 'hesk.localhost', ...headers } }, (answer) => {
        answer.resume()
        resolve(answer.statusCode)
      })
      asked.once('error', reject).end()
    })
  const pretended = { 'sec-fetch-site': 'same-origin', origin: shell.ownOrigin }
  for (const path of ['/', '/page', '/@asset/a.svg', `/@outside/${encodeURIComponent(outside)}`]) {
    expect(await ask(path, {}), path).toBe(403)
    expect(await ask(path, { ...pretended, 'sec-fetch-site': 'same-site' }), path).toBe(403)
    expect(await ask(path, { ...pretended, cookie: `hesk-launch=${'0'.repeat(64)}` }), path).toBe(403)
  }
  for (const path of ['/@link/0123', `/@outside/${encodeURIComponent(outside)}`]) {
    const socket = new WebSocket(`ws://127.0.0.1:${shell.port}${path}`, { origin: shell.ownOrigin })
    expect(await new Promise<unknown>((resolve) => socket.once('error', resolve)), path).toMatchObject({
      message: 'Unexpected server response: 403',
    })
  }
  const stranger = await openPage(shell, outside, { trust: 'outside' })
  const script = `(async () => {
    const picture = new Image(); picture.src = '${shell.ownOrigin}/@asset/a.svg'
    const shown = await picture.decode().then(() => 'shown', () => 'refused')
    const socket = new WebSocket('${shell.ownOrigin.replace('http', 'ws')}/@link/0123')
    return [shown, await new Promise((resolve) => (socket.onopen = socket.onerror = ({ type }) => resolve(type)))]
  })()`
  expect(await stranger.run(script)).toEqual(['refused', 'error'])
})

test('media is shown, fetched and readable, however its address comes into the page', async () => {
  const win = await openPage(shell, 'page')
  const address = 'hesk-asset://local/some%20folder/red.svg'
  const results = await win.run(`(async () => {
    const read = ${readColour}, address = '${address}'
    const loaded = (image) => image.decode().then(() => read(image).join())
    const byProperty = new Image(); byProperty.src = address
    const byAttribute = new Image(); byAttribute.setAttribute('src', address)
    document.body.innerHTML = '<img src="' + address + '"><p style="background: url(hesk-asset://local/css.svg)">text</p>'
    const written = document.querySelector('img'); await written.decode()
    const xhr = new XMLHttpRequest(); xhr.open('GET', address); xhr.send()
    await new Promise((resolve) => (xhr.onloadend = resolve))
    const answer = await fetch(address, { credentials: 'omit' })
    return {
      colours: await Promise.all([byProperty, byAttribute].map(loaded)),
      written: [byProperty.src, byAttribute.getAttribute('src'), written.src, answer.url],
      texts: [xhr.responseText.length, (await answer.text()).length],
    }
  })()`)
  expect(results).toEqual({
    colours: Array(2).fill('255,0,0,255'),
    written: Array(4).fill(address),
    texts: [red.length, red.length],
  })
  await until(() => served.has('css.svg'), 'the picture in the style')
})

test('a video of 200 MB seeks anywhere and can be read from a canvas', async () => {
  await makeVideo(join(folder, 'long.mp4'))
  expect((await stat(join(folder, 'long.mp4'))).size).toBeGreaterThan(200e6)
  const win = await openPage(shell, 'page')
  const brightness = await win.run(`(async () => {
    const read = ${readColour}
    document.body.innerHTML = '<video muted src="hesk-asset://local/long.mp4"></video>'
    const video = document.querySelector('video'), found = []
    for (const second of [55.05, 5.05, 40.05, 20.05]) {
      video.currentTime = second
      await new Promise((resolve, reject) => {
        video.onseeked = resolve
        video.onerror = () => reject(new Error(video.error.message))
      })
      found.push(read(video)[0])
    }
    return found
  })()`)
  // 3.6 steps of the video's range are 4.2 of the canvas's.
  expect((brightness as number[]).map((value) => Math.round(value / 4.2))).toEqual([55, 5, 40, 20])
})

test('own pages call outside services that answer no other origin, and carry no cookies there', async () => {
  const win = await openPage(shell, 'page')
  seen.length = 0
  const results = await win.run(`(async () => {
    const big = new Blob([new Uint8Array(5e6)])
    const answers = [
      await fetch('${outside}/data?a=1', { headers: { authorization: 'key', 'x-own': 'yes' } }),
      await fetch(new Request('${outside}/moved', { method: 'POST', body: 'sent again' })),
      await fetch('${outside}/upload', { method: 'PUT', body: big }),
    ]
    const picture = new Image(); picture.src = '${outside}/picture'; picture.crossOrigin = 'anonymous'; await picture.decode()
    const failure = await fetch('http://127.0.0.1:9/').catch((error) => error.constructor.name)
    return [answers.map(({ url, status }) => [url, status]), document.cookie, (${readColour})(picture).join(), failure]
  })()`)
  const urls = ['data?a=1', 'data', 'upload'].map((path) => [`${outside}/${path}`, 200])
  expect(results).toEqual([urls, '', '255,0,0,255', 'TypeError'])
  expect(seen[0]).toMatchObject({ url: '/data?a=1', headers: { authorization: 'key', 'x-own': 'yes' } })
  for (const { headers } of seen) {
    expect(Object.keys(headers).filter((name) => /^(cookie|origin|referer|sec-)/.test(name))).toEqual([])
  }
  expect(seen.map(({ body }) => body).slice(1, 3)).toEqual(['sent again', 'sent again'])
})

test('a service that falls silent fails its call, and a stream of events may rest', async () => {
  const silent = await startOutside(({ url }, response) => {
    if (url === '/never') return
    response.writeHead(200, { 'content-type': url === '/events' ? 'text/event-stream' : 'text/plain' }).write('begun')
    if (url === '/events') setTimeout(() => response.end(', ended'), 12_000)
  })
  const win = await openPage(shell, 'page')
  const results = await win.run(`Promise.all(['never', 'half', 'events'].map((path) =>
    fetch('${silent}/' + path).then((answer) => answer.text()).catch((error) => error.constructor.name)))`)
  expect(results).toEqual(['TypeError', 'TypeError', 'begun, ended'])
})

test('sockets to outside services show the origin that the service wants', async () => {
  const sockets = new WebSocketServer({ port: 0, host: '127.0.0.1', handleProtocols: () => 'second' })
  sockets.on('connection', (socket, { headers }) => {
    socketOrigin = headers.origin
    socket.on('message', (data, isBinary) => socket.send(data, { binary: isBinary }))
  })
  await new Promise((resolve) => sockets.once('listening', resolve))
  const { port } = sockets.address() as { port: number }
  const win = await openPage(shell, 'page')
  const results = await win.run(`new Promise((resolve) => {
    const socket = new WebSocket('ws://127.0.0.1:${port}/live', ['first', 'second']), got = []
    socket.binaryType = 'arraybuffer'
    socket.onopen = () => { socket.send('text'); socket.send(new Uint8Array(300000)) }
    socket.onmessage = ({ data }) => { got.push(data.byteLength ?? data); if (got.length === 2) socket.close(4001, 'done') }
    socket.onclose = ({ code }) => resolve([...got, socket.protocol, code])
  })`)
  sockets.close()
  expect(results).toEqual(['text', 300000, 'second', 4001])
  expect(socketOrigin).toBe('https://wanted.example')
})
