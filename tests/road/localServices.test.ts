/*
 * Connects the app with partners on the same machine. In the first test a plain HTTP client asks
 * the render service for the fields of a deck on disk and for PNGs of it, and the share of red
 * pixels tells how much the words cover. In the second a WebSocket server passes on call messages
 * and a script in the editor's page plays the phone, while the test itself carries messages
 * between the two until a green picture arrives. Both tests end by quitting the app and expecting
 * none of its processes to be left.
 */
import { mkdirSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import sharp from 'sharp'
import { expect, test } from 'vitest'
import { createShapeLayer, createTextLayer } from '../../src/layers/factories.ts'
import { WebSocketServer } from 'ws'
import { emptyFolder, start, within } from './driver/index.ts'

const size = { width: 320, height: 180 }

/** A slide that is red but for the words that a request fills in. */
function writeDeck(folder: string): string {
  const words = createTextLayer(10, 40, 'Welcome')
  // The template names the field `title` that the service lists and fills; the layer's own text,
  // 'Welcome', is what comes back as the field's fallback.
  const text = { ...words.text, fontSize: 60, dataBinding: { enabled: true, template: '{api.title}' } }
  // Spreading `size` after the factory's result stretches the rectangle over the whole canvas, and
  // the zIndex puts the words above it.
  const layers = [
    { ...createShapeLayer(0, 0, 'rect', [], '#ff0000'), ...size, id: 'ground', zIndex: 0 },
    { ...words, text, id: 'words', width: 300, height: 100, zIndex: 1 },
  ]
  const slide = {
    id: 's',
    designRole: 'title',
    primaryLanguage: 'en',
    primaryFormatId: 'hd',
    variants: { 'en.hd.main': { canvasSize: size, layers } },
  }
  mkdirSync(join(folder, 'files'), { recursive: true })
  writeFileSync(join(folder, 'project.hesk'), '{"type":"project","files":[]}')
  const path = join(folder, 'files/Deck.hesk')
  writeFileSync(path, JSON.stringify({ heskVersion: 1, id: 'f', name: 'Deck', slides: [slide] }))
  return path
}

test('another program on this machine fills in a design and gets its picture', async () => {
  const home = emptyFolder()
  const file = writeDeck(join(home, 'Documents/Show'))
  const app = await start({ home })
  // Port and token come from the running app, and the requests below send the token in a header.
  const { port, token } = await app.run<{ port: number; token: string }>('desktopAPI.renderApi.start()')
  const address = `http://127.0.0.1:${port}/v1`
  const headers = { 'X-Hesk-Local-Token': token, Accept: 'image/png' }
  const fields = await fetch(`${address}/fields?file=${encodeURIComponent(file)}`, { headers })
  expect(await fields.json()).toEqual({
    file,
    fields: [{ name: 'title', type: 'text', roles: ['title'], fallback: 'Welcome' }],
  })

  // Renders the deck with a title and gives the share of pixels that are still red. There are 320
  // × 180 = 57,600 pixels, so 2,880 covered ones give 0.95, and 1 means that nothing lies on the
  // ground.
  const render = async (title: string) => {
    const body = JSON.stringify({ file, role: 'title', fields: { title }, output: size })
    const answer = await fetch(`${address}/render`, { method: 'POST', headers, body })
    if (!answer.ok) throw new Error(await answer.text())
    const png = sharp(await answer.bytes())
    const { width, height } = await png.metadata()
    expect({ width, height }).toEqual(size)
    const pixels = await png.removeAlpha().raw().toBuffer()
    let red = 0
    // With the alpha channel removed a pixel takes three bytes, hence the step of 3. The limits
    // count nearly pure red alone, so a pixel that a letter has tinted falls out.
    for (let at = 0; at < pixels.length; at += 3) if (pixels[at]! > 250 && pixels[at + 1]! < 5) red++
    return red / (size.width * size.height)
  }
  // An empty title has to leave the ground whole rather than bring back 'Welcome'. Seven wide
  // letters must cover at least 5% of the picture more than one narrow letter, which shows that
  // the text of the request is what gets drawn.
  const [long, short, none] = [await render('MMMMMMM'), await render('I'), await render('')]
  expect(none).toBe(1)
  expect(short).toBeLessThan(1)
  expect(long).toBeLessThan(short - 0.05)
  await app.quit()
  expect(await app.processesLeft()).toEqual([])
})

/**
 * The parts of a client's command that the server below looks at. The answer carries the same
 * `id`, by which the client can match the two.
 */
type Command = { id: number; connect?: object; subscribe?: object; publish?: { channel: string; data: object } }

/** Stands in for the audience service's channels: everybody on one hears what is published there. */
async function startChannels() {
  // Port 0 lets the system choose, and `address()` knows the port only once the server is
  // listening.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1' })
  await new Promise((resolve) => server.once('listening', resolve))
  const published: object[] = []
  // Sends to each connected client without keeping track of who subscribed to what.
  const tell = (message: object) => server.clients.forEach((client) => client.send(JSON.stringify(message)))
  server.on('connection', (client) =>
    client.on('message', (text: Buffer) => {
      // One message may hold several commands, each as JSON on a line of its own. The filter drops
      // the empty piece that a trailing line break leaves.
      for (const line of text.toString().split('\n').filter(Boolean)) {
        const { id, connect, publish } = JSON.parse(line) as Command
        if (publish) published.push(publish.data)
        // Whatever is neither a connect nor a publish is answered as a subscription.
        const answer = connect
          ? { connect: { client: 'c', version: '1' } }
          : publish
            ? { publish: {} }
            : { subscribe: {} }
        // A command with no id, or with 0, gets no reply.
        if (id) client.send(JSON.stringify({ id, ...answer }))
      }
    }),
  )
  return {
    url: `ws://127.0.0.1:${(server.address() as AddressInfo).port}/connection/websocket`,
    // Hands over the list and empties it at once, so that a message is carried to the phone one
    // time.
    takePublished: () => published.splice(0),
    // The channel is fixed to 'call' and has to be the same as in the slot's config in the test.
    publish: (data: object) => tell({ push: { channel: 'call', pub: { data } } }),
    close: () => server.close(),
  }
}

/** Plays the guest's phone in the editor's page: green, and ready to talk. */
const phoneScript = `(async () => {
  const pen = Object.assign(document.createElement('canvas'), { width: 320, height: 180 }).getContext('2d')
  setInterval(() => { pen.fillStyle = '#00ff00'; pen.fillRect(0, 0, 320, 180) }, 50)
  const peer = new RTCPeerConnection()
  const stream = pen.canvas.captureStream(20)
  for (const track of stream.getTracks()) peer.addTrack(track, stream)
  const phone = (globalThis.phone = { out: [], colour: null, state: null })
  peer.onicecandidate = ({ candidate }) => candidate && phone.out.push({ type: 'ice', candidate: candidate.toJSON() })
  phone.take = async ({ type, sdp, candidate }) => {
    if (type === 'answer') await peer.setRemoteDescription({ type, sdp })
    if (type === 'ice' && peer.remoteDescription) await peer.addIceCandidate(candidate)
  }
  phone.call = async () => {
    await peer.setLocalDescription(await peer.createOffer())
    phone.out.push({ type: 'offer', sdp: peer.localDescription.sdp })
  }
  const { guest } = desktopAPI.liveInputs
  guest.onState(({ state }) => (phone.state = state))
  const pixel = new OffscreenCanvas(1, 1).getContext('2d')
  guest.onFrame(async ({ inputKey, seq, buffer }) => {
    const photo = await createImageBitmap(new Blob([buffer]))
    pixel.drawImage(photo, -photo.width / 2, -photo.height / 2)
    phone.colour = [...pixel.getImageData(0, 0, 1, 1).data].slice(0, 3).map((value) => (value > 128 ? 1 : 0)).join('')
    guest.ack(inputKey, seq)
  })
})()`

test("a remote guest's picture reaches the editor", async () => {
  const channels = await startChannels()
  const app = await start({ home: emptyFolder() })
  const server = { wsUrl: channels.url, apiBaseUrl: '', operatorToken: 't', channel: 'call' }
  const config = { sessionCode: 'ABCD', slot: 1, ...server, iceServers: [], iceTransportPolicy: 'all' }
  // The script leaves `phone` on the page's global object, where the later steps reach it. It
  // repaints its canvas every 50 ms because a captured stream gets a new frame when the canvas is
  // drawn on.
  await app.run(phoneScript)
  expect(await app.run(`desktopAPI.guests.openSlot(${JSON.stringify(config)})`)).toBe(true)
  await app.run(`desktopAPI.liveInputs.guest.subscribe('ABCD', 1)`)
  const heard: object[] = []
  // Moves the waiting messages one step in both directions. Those for the phone are awaited one by
  // one, so an answer is applied before the ICE candidates behind it; the phone passes over a
  // candidate while it has no remote description.
  const carry = async () => {
    for (const message of await app.run<object[]>('phone.out.splice(0)'))
      channels.publish({ ...message, from: 'guest' })
    for (const message of channels.takePublished()) {
      heard.push(message)
      await app.run(`phone.take(${JSON.stringify(message)})`)
    }
  }
  // The phone makes its call only after the operator's side has said that it is ready.
  await within(40, async () => {
    await carry()
    return heard.length > 0
  })
  expect(heard[0]).toEqual({ type: 'ready', from: 'operator' })
  await app.run('phone.call()')
  // Offer, answer and candidates come bit by bit, so each round carries again before it looks. A
  // colour channel above 128 gives 1, so green, near 0, 255, 0, reads as '010'.
  await within(30, async () => {
    await carry()
    return (await app.run('phone.colour')) === '010'
  })
  await expect.poll(() => app.run('phone.state')).toBe('connected')
  await app.run(`desktopAPI.guests.closeSlot('ABCD', 1)`)
  await within(30, async () => (await app.run('phone.state')) === 'dropped')
  // Once the slot is closed, one window has to remain.
  await expect.poll(() => app.windows()).toHaveLength(1)
  await app.quit()
  channels.close()
  expect(await app.processesLeft()).toEqual([])
})
