import { runProgram } from '../shell/runProgram.ts'

/** The system's own first where there is one, then those that come with ffmpeg. */
const encoders = ['h264_videotoolbox', 'libx264', 'h264_mf', 'libopenh264']

const found = new Map<string, Promise<string>>()
async function find(program: string): Promise<string> {
  const { output } = await runProgram(program, ['-hide_banner', '-encoders'])
  const listed = new Set(output.split('\n').map((line) => line.trim().split(/\s+/)[1]))
  const encoder = encoders.find((name) => listed.has(name))
  if (!encoder) throw new Error('This ffmpeg can make no H.264 films')
  return encoder
}
/** What this ffmpeg makes H.264 with. */
export function findH264Encoder(program: string | null): Promise<string> {
  if (!program) return Promise.reject(new Error('ffmpeg is not installed: films need it'))
  const known = found.get(program)
  if (known) return known
  const looking = find(program)
  found.set(program, looking)
  looking.catch(() => found.delete(program))
  return looking
}
