import { sectionTypeOf } from '../../../content/songs/sectionNames.ts'
import type { Song } from '../../../content/songs/song.ts'
import { randomBase36 } from '../../../model/ids.ts'
import { flattenDocumentBlocks, groupUnderHeadings, sungSections, type ExportedWords } from './outline.ts'

const groupColors: Record<string, string> = {
  intro: '#d525f5',
  verse: '#5825f5',
  'pre-chorus': '#8825f5',
  chorus: '#f525d2',
  bridge: '#f52598',
  tag: '#7525f5',
  outro: '#a525f5',
}
const box = (top: number, height: number) => `top: ${top}px; left: 50px; width: 1820px; height: ${height}px;`
const item = (texts: readonly string[], lineStyle: string, style: string) => ({
  type: 'text',
  lines: texts.map((value) => ({ text: [{ value, style: lineStyle }], align: 'text-align: center;' })),
  style,
  align: 'center',
})
const slide = (group: string, items: ReturnType<typeof item>[]) => ({
  group,
  color: '',
  globalGroup: '',
  items,
  notes: '',
})

function songSlides(song: Song) {
  return sungSections(song).map(({ label, lines }) => {
    const kind = sectionTypeOf(label)
    const own = slide(label, [item(lines, 'font-size: 80px; color: #FFFFFF;', box(120, 840))])
    return Object.hasOwn(groupColors, kind)
      ? { ...own, color: groupColors[kind]!, globalGroup: kind.replace('-', '_') }
      : own
  })
}

function documentSlides({ name, content }: ExportedWords) {
  const groups = groupUnderHeadings(flattenDocumentBlocks(content))
  if (!groups.length)
    return [
      slide('Title', [
        item([name || 'Untitled'], 'font-size: 100px; font-weight: bold; color: #FFFFFF;', box(200, 680)),
      ]),
    ]
  return groups.map((blocks) => {
    const heading = blocks[0]!.level ? blocks[0]!.text : ''
    const lines = blocks.slice(heading ? 1 : 0).flatMap(({ text }) => text.split('\n'))
    return slide(heading, [
      ...(heading ? [item([heading], 'font-size: 80px; font-weight: bold; color: #FFFFFF;', box(50, 200))] : []),
      ...(lines.length
        ? [item(lines, 'font-size: 50px; color: #DDDDDD;', heading ? box(280, 680) : box(120, 840))]
        : []),
    ])
  })
}

export function exportDocumentAsShowJson(words: ExportedWords): Blob {
  const { name, song, createdAt: created, updatedAt: modified } = words
  const slides = Object.fromEntries(
    (song ? songSlides(song) : documentSlides(words)).map((one) => [randomBase36(11), one]),
  )
  const { author, copyright, key, ccli: CCLI } = song?.metadata ?? {}
  const show = {
    name: name || 'Untitled',
    category: song ? 'song' : 'presentation',
    settings: { template: 'default', resolution: { width: 1920, height: 1080 } },
    timestamps: { created, modified, used: Date.now() },
    meta: { title: name, author, copyright, key, CCLI },
    slides,
    layouts: { [randomBase36(11)]: { name: 'Default', notes: '', slides: Object.keys(slides).map((id) => ({ id })) } },
    media: {},
  }
  return new Blob([JSON.stringify(show, null, 2)], { type: 'application/json' })
}
