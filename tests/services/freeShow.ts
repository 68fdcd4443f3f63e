import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { json } from 'node:stream/consumers'
import sharp from 'sharp'
import { onTestFinished } from 'vitest'

/** A FreeShow on this machine with one project of one show, a verse of two slides and a chorus. */
export async function startFreeShow() {
  const picture = await sharp({ create: { width: 160, height: 90, channels: 3, background: '#a63' } })
    .png()
    .toBuffer()
  const output: { slide?: { id: string; index: number } } = {}
  const answers: Record<string, unknown> = {
    get_output: output,
    get_projects: { p: { name: 'Evening', shows: [{ id: 's' }] } },
    get_shows: { s: { name: 'Hymn' } },
    get_show: {
      name: 'Hymn',
      slides: { v: { group: 'Verse', children: ['w'] }, c: { group: 'Chorus' } },
      layouts: { l: { slides: ['v', 'c'] } },
    },
    get_slide_thumbnail: { thumbnail: picture.toString('base64') },
  }
  const server = createServer((request, response) => {
    void json(request).then((body) => {
      const { action, showId: id, index } = body as { action: string; showId: string; index: number }
      if (action === 'index_select_slide') output.slide = { id, index }
      if (action === 'previous_slide') output.slide!.index--
      if (action === 'clear_all') delete output.slide
      response.end(JSON.stringify(answers[action]))
    })
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  onTestFinished(() => server.close().closeAllConnections())
  return { output, port: (server.address() as AddressInfo).port }
}
