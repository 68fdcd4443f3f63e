import { execFileSync } from 'node:child_process'
import { rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { within } from '../road/driver/within.ts'
import { measureProgram, type RunningProgram } from './runningProgram.ts'

/** A video of 3 GB comes into the project and plays, from the page that a person uses: memory must stay flat. */
const wantedBytes = 3 * 1024 ** 3
const seeks = 12

/** Noise can't be packed, so a short clip that repeats is soon long enough. */
function makeVideo(folder: string): string {
  const [clip, video] = [join(folder, 'clip.webm'), join(folder, 'long.webm')]
  const ffmpeg = (...values: string[]) => execFileSync('ffmpeg', ['-v', 'error', '-y', ...values])
  const noise = 'testsrc2=s=640x360:r=25:d=2,noise=alls=100:allf=t'
  const encoder = '-c:v libvpx -deadline realtime -cpu-used 8 -qmin 0 -qmax 4 -b:v 100M -g 25'.split(' ')
  ffmpeg('-f', 'lavfi', '-i', noise, ...encoder, clip)
  const repeats = Math.ceil(wantedBytes / statSync(clip).size)
  // Without its index in front, the browser reads up to each place that it is sent to.
  ffmpeg('-stream_loop', String(repeats), '-i', clip, '-c', 'copy', '-cues_to_front', '1', video)
  rmSync(clip)
  return video
}

async function measure(name: string, program: RunningProgram, script: string): Promise<void> {
  const before = program.memoryMb()
  let peak = before
  const watch = setInterval(() => (peak = Math.max(peak, program.memoryMb())), 500)
  const start = performance.now()
  const answer = await program.editor.run<string>(`(async () => { ${script} })()`)
  clearInterval(watch)
  const seconds = ((performance.now() - start) / 1000).toFixed(1)
  console.log(
    `${name.padEnd(16)} ${seconds} s, memory ${before.toFixed(0)} MB, at most +${(peak - before).toFixed(0)} MB`,
    answer,
  )
}

await measureProgram({}, async (program) => {
  const video = makeVideo(program.folder)
  console.log(`video of ${(statSync(video).size / 1e9).toFixed(2)} GB`)
  await within(30, () => program.editor.run('Boolean(globalThis.__projectFolder?.projectService)'))
  await measure(
    'hash and import',
    program,
    `const { assetService } = __projectFolder.projectService
    await desktopAPI.fs.addAllowedPath(${JSON.stringify(program.folder)})
    const added = await assetService.importFileFromPath(${JSON.stringify(video)}, { name: 'long.webm', type: 'video/webm' })
    globalThis.longVideo = await assetService.getAssetUrl(added.hash)
    return globalThis.longVideo.split(':')[0]`,
  )
  await measure(
    'play and seek',
    program,
    `const video = document.createElement('video')
    const next = (event) => new Promise((done, fail) => {
      video.addEventListener(event, done, { once: true })
      video.addEventListener('error', () => fail(new Error(video.error.message)), { once: true })
      setTimeout(() => fail(new Error('no ' + event)), 60000)
    })
    Object.assign(video, { muted: true, src: globalThis.longVideo })
    await next('loadedmetadata')
    await video.play()
    const times = []
    for (let count = 0; count < ${seeks}; count++) {
      const start = performance.now()
      // There and back: what lies behind must come again too.
      video.currentTime = video.duration * ((count * 5) % ${seeks} + 0.5) / ${seeks}
      await next('seeked')
      times.push(Math.round(performance.now() - start))
      await new Promise((done) => setTimeout(done, 1000))
    }
    video.pause()
    return 'seeks took ' + times.join(', ') + ' ms'`,
  )
})
