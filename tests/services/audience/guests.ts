import type { Program } from '../../road/driver/index.ts'
import type { AudienceService } from './index.ts'
import type { SessionCall, SessionRoutes } from './sessionRoutes.ts'

/** What the service keeps of guests, and the routes that change it. */
export function keepGuests() {
  const kept = { settings: { autoAdmit: false, seats: 1 }, onScreen: [] as boolean[], usage: [] as object[] }
  const routes: SessionRoutes = {
    'GET ': ({ session }) => ({ ...session.record, guests: kept.settings }),
    'PATCH ': ({ body }: SessionCall<{ guests: object }>) => Object.assign(kept.settings, body.guests),
    'GET /ice': () => ({ iceServers: [], turnConfigured: false }),
    'POST /guest-invites': ({ body }: SessionCall<{ slot: string }>) => ({
      token: crypto.randomUUID(),
      invite: { id: crypto.randomUUID(), slot: body.slot },
    }),
    'POST /guest-invites/:id/revoke': () => ({}),
    'POST /guests/:slot/admit': ({ session }) => ({ slot: { admittedAt: session.now() } }),
    'POST /guests/:slot/on-screen': ({ body }: SessionCall<{ on: boolean }>) => void kept.onScreen.push(body.on),
    'POST /guests/:slot/end': ({ body }: SessionCall<object>) => void kept.usage.push(body),
  }
  return Object.assign(kept, { routes })
}

/** Runs in a page. It shows one colour, hums, and acknowledges every note. */
const phoneScript = `async ({ address, token, channel, color, kinds }) => {
  const socket = new WebSocket(address)
  await new Promise((resolve) => (socket.onopen = resolve))
  let id = 0
  const send = (command) => socket.send(JSON.stringify({ id: ++id, ...command }))
  const tell = (data) => send({ publish: { channel, data: { from: 'guest', ...data } } })
  send({ connect: { token } })
  send({ subscribe: { channel } })
  const pen = Object.assign(document.createElement('canvas'), { width: 160, height: 90 }).getContext('2d')
  const painting = setInterval(() => {
    pen.fillStyle = color
    pen.fillRect(0, 0, 160, 90)
    pen.fillStyle = '#fff'
    pen.fillRect((Date.now() / 100) % 160, 0, 4, 4)
  }, 200)
  const sound = new AudioContext()
  const [hum, voice] = [new OscillatorNode(sound, { frequency: 1200 }), sound.createMediaStreamDestination()]
  hum.connect(new GainNode(sound, { gain: 0.3 })).connect(voice)
  hum.start()
  const tracks = { video: pen.canvas.captureStream().getTracks()[0], audio: voice.stream.getTracks()[0] }
  const [peer, own, got] = [new RTCPeerConnection(), new MediaStream(Object.values(tracks)), new MediaStream()]
  for (const kind of kinds) peer.addTrack(tracks[kind], own)
  const screen = Object.assign(document.createElement('video'), { muted: true, autoplay: true })
  const ear = new AnalyserNode(sound, { fftSize: 4096 })
  peer.ontrack = ({ track }) => {
    got.addTrack(track)
    screen.srcObject = got
    if (track.kind === 'audio') sound.createMediaStreamSource(new MediaStream([track])).connect(ear)
  }
  peer.onicecandidate = ({ candidate }) => candidate?.address === '127.0.0.1' && tell({ type: 'ice', candidate })
  const offer = await peer.createOffer()
  const heard = []
  socket.onmessage = ({ data }) => {
    const signal = JSON.parse(data).push?.pub?.data
    if (signal?.from !== 'operator') return
    heard.push(signal)
    // It may come while the description is still being set.
    if (signal.type === 'ready' && !peer.remoteDescription) described.then(() => tell({ type: 'offer', sdp: peer.localDescription.sdp }))
    if (signal.type === 'answer' && !peer.remoteDescription) peer.setRemoteDescription(signal).catch(() => {})
    if (signal.type === 'ice' && signal.candidate.candidate.includes('127.0.0.1')) peer.addIceCandidate(signal.candidate).catch(() => {})
    if (signal.type === 'note') tell({ type: 'note-ack', id: signal.id })
  }
  tell(offer)
  const described = peer.setLocalDescription(offer)
  await described
  globalThis.guestPhone = {
    tell,
    heard,
    sees() {
      const eye = new OffscreenCanvas(1, 1).getContext('2d')
      eye.drawImage(screen, screen.videoWidth / 2, screen.videoHeight / 2, 1, 1, 0, 0, 1, 1)
      return [...eye.getImageData(0, 0, 1, 1).data]
    },
    decibelsAt(hertz) {
      const levels = new Float32Array(ear.frequencyBinCount)
      ear.getFloatFrequencyData(levels)
      return Math.max(-200, levels[Math.round((hertz * ear.fftSize) / sound.sampleRate)])
    },
    leave() {
      tell({ type: 'ended' })
      clearInterval(painting)
      peer.close()
      socket.close()
      sound.close()
    },
  }
}`

/** A phone with a call of its own, for which the editor's page lends its browser. It is `guestPhone` there. */
export async function callIn(app: Program, service: AudienceService, color: string, kinds = ['video', 'audio']) {
  const call = {
    address: `${service.address.replace('http', 'ws')}/connection/websocket`,
    token: await app.run<string>('__editorStore.getState().ovToken'),
    channel: `guest:${service.session().id}:1`,
  }
  await app.run(`(${phoneScript})(${JSON.stringify({ ...call, color, kinds })})`)
}
