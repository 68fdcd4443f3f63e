import { runProgram } from '../shell/runProgram.ts'

/** The system's own first where there is one, then those that come with ffmpeg. */
const codecs = {
  h264: { name: 'H.264', encoders: ['h264_videotoolbox', 'libx264', 'h264_mf', 'libopenh264'] },
  hevc: { name: 'HEVC', encoders: ['hevc_videotoolbox', 'libx265', 'hevc_mf'] },
  prores: { name: 'ProRes', encoders: ['prores_videotoolbox', 'prores_ks'] },
}

const parseEncoderNames = (listing: string): string[] =>
  Array.from(listing.matchAll(/^ *[VAS.][F.][S.][X.][B.][D.] +(\w\S*) /gm), ([, name]) => name!)

const lists = new Map<string, Promise<Set<string>>>()
function listEncoders(program: string) {
  const known = lists.get(program)
  if (known) return known
  const listing = runProgram(program, ['-hide_banner', '-encoders']).then(
    ({ output }) => new Set(parseEncoderNames(output)),
  )
  lists.set(program, listing)
  listing.catch(() => lists.delete(program))
  return listing
}

/** None when ffmpeg can't be asked. */
export async function probeFfmpegEncoders(program: string | null): Promise<string[]> {
  return Array.from((program && (await listEncoders(program).catch(() => null))) || [])
}

/** What this ffmpeg makes that kind of film with. */
export async function findEncoder(program: string | null, codec: keyof typeof codecs = 'h264'): Promise<string> {
  if (!program) throw new Error('ffmpeg is not installed: films need it')
  const { name, encoders } = codecs[codec]
  const listed = await listEncoders(program)
  const encoder = encoders.find((one) => listed.has(one))
  if (!encoder) throw new Error(`This ffmpeg can make no ${name} films`)
  return encoder
}
