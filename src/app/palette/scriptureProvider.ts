import MenuBookOutlined from '@mui/icons-material/MenuBookOutlined'
import type { PaletteProvider, PaletteResult } from '../../ui/palette/types.ts'

const providerId = 'bible'
const excerptLength = 70

const result = (id: string, title: string, subtitle: string): PaletteResult => ({
  id: `${providerId}:${id}`,
  providerId,
  title,
  subtitle,
  kind: 'scripture',
  actions: () => [
    {
      id: 'open-scripture',
      label: 'Open passage',
      Icon: MenuBookOutlined,
      run: (context) => context.openScripture(title),
    },
  ],
})

async function search(query: string): Promise<PaletteResult[]> {
  const { formatPassageReference, parseBibleBookPrefix, parsePassageReference } =
    await import('../../content/scripture/references.ts')
  const [prefix, parsed] = [parseBibleBookPrefix(query), parsePassageReference(query)]
  if (!prefix) return []
  if (!parsed) return [result(`pick:${prefix.book}`, prefix.book, 'Bible — open to choose a chapter & verse')]
  const typed = formatPassageReference(parsed)
  const { lookupScripturePassage } = await import('../../services/scripture/scriptureService.ts')
  const passage = await lookupScripturePassage(typed).catch(() => null)
  if (!passage) return [result(`retry:${typed}`, typed, 'Bible — open to look up this passage')]
  const { reference, translation, text } = passage
  const words = text
    .slice(Math.max(0, text.indexOf('[')))
    .replace(/\[\d+\]\s*/g, '')
    .replace(/\s+/g, ' ')
  const excerpt = words.length > excerptLength ? `${words.slice(0, excerptLength).trimEnd()}…` : words
  const source = translation === 'ESV' ? 'ESV, © Crossway' : translation
  return [result(`ref:${reference}:${translation}`, reference, `${source} · "${excerpt}"`)]
}

export const scriptureProvider: PaletteProvider = {
  id: providerId,
  label: 'Bible',
  Icon: MenuBookOutlined,
  keywords: ['bible', 'scripture', 'verse', 'passage'],
  minQueryLength: 2,
  search,
}
