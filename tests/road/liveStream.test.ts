/*
 * Runs the app against a local ffmpeg that plays the ingest server, from the question before going
 * public to the loss of the connection. ffmpeg listens on a free port and writes what arrives to a
 * file, which the test reads while the stream goes on. Killing ffmpeg ends the stream, and the
 * recording output armed earlier has to stay armed. Last, the stream key must turn up neither in
 * the editor's page nor in the home folder.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { createServer } from 'node:net'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { emptyFolder, keepPicture, start, within } from './driver/index.ts'
import {
  addOutput,
  openOutputList,
  patience,
  presentShow,
  pressAll,
  putShow,
  shows,
  statusOf,
  switchOutput,
  toneClip,
} from './driver/liveShow.ts'
import { isNear, readTake, strengthsOf } from './driver/takes.ts'

const key = 'very-secret-stream-key'

/** Below those that the system lends: another test would soon have one of them. */
async function freePort(): Promise<number> {
  // Draws from 20000 to 29999.
  const port = 20_000 + Math.floor(Math.random() * 10_000)
  const server = createServer().listen(port, '127.0.0.1')
  // `once` rejects when the server emits 'error', as it does for a port in use, so a taken port
  // becomes false and another number is drawn.
  const isFree = await once(server, 'listening').then(
    () => true,
    () => false,
  )
  if (!isFree) return freePort()
  // ffmpeg can bind the port only after this server has let go of it.
  await once(server.close(), 'close')
  return port
}

it('streams after a question, and tells why it ended while a recording goes on', { timeout: 600_000 }, async () => {
  // The keyring and the received video lie outside `home`, because the last step searches `home`
  // for the key.
  const [home, elsewhere, address] = [emptyFolder(), emptyFolder(), `rtmp://127.0.0.1:${await freePort()}/live`]
  const received = join(elsewhere, 'received.flv')
  // Copying the packets and flushing after each one lets the file be read while the stream still
  // runs.
  const listening = [
    '-listen',
    '1',
    '-probesize',
    '32',
    '-i',
    `${address}/${key}`,
    '-c',
    'copy',
    '-flush_packets',
    '1',
    received,
  ]
  const receiver = spawn('ffmpeg', listening, { stdio: 'ignore' })
  onTestFinished(() => void receiver.kill('SIGKILL'))
  putShow(home, [toneClip(home)])
  const app = await start({
    home,
    outputResolution: 1 / 6,
    env: { HESK_TEST_KEYRING: join(elsewhere, 'keyring.json') },
  })
  await presentShow(app)
  await app.tile(1)
  await openOutputList(app)
  await addOutput(app, 'Record to file', 'Create')
  await switchOutput(app, 'Recording', 'armed')
  await addOutput(app, 'RTMP stream', 'Settings of RTMP stream')
  for (const [field, text] of [
    ['Ingest URL', address],
    ['Stream key', key],
  ] as const) {
    await pressAll(app, field)
    await app.key('Mod+A')
    await app.type(text)
    await app.key('Enter')
  }
  await within(patience, () => app.has('Replace…'))
  await pressAll(app, 'RTMP stream')
  await shows(app, 'Turn on a public output?')
  // The question alone must not start anything.
  expect(await statusOf(app, 'RTMP stream')).toBe('not-armed')
  await pressAll(app, 'Start *')
  await shows(app, 'ON AIR')
  await keepPicture(app, 'stream-on-air')
  // The file is read anew each time until it holds a nearly pure blue and the tone at 440. Without
  // samples the maximum is -Infinity, which counts as not yet.
  await within(3 * patience, () => {
    const { colors, samples } = readTake(received)
    return colors.some((color) => isNear(color, [0, 0, 255], 12)) && Math.max(...strengthsOf(samples, 440)) > 0.3
  })
  receiver.kill('SIGKILL')
  await within(patience, async () => (await statusOf(app, 'RTMP stream')) === 'error')
  await shows(app, 'has stopped: ')
  expect(await statusOf(app, 'Recording')).toBe('armed')
  expect(
    await app.run('document.body.innerHTML + JSON.stringify([localStorage, __editorStore.getState().ovcWorkspace])'),
  ).not.toContain(key)
  // grep exits with 1 when nothing matches, which makes execFileSync throw, so a match fails the
  // test. `-D skip` passes over sockets and pipes, where reading could hang.
  expect(() => execFileSync('grep', ['-rqD', 'skip', key, home])).toThrow('Command failed')
})
