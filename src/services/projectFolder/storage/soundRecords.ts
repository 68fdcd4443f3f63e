import { isRecord } from '../../../model/equality.ts'

/**
 * Files are edited by hand, merged by sync clients and sent by strangers. Their lists and names are checked here, once,
 * so that one wrong value costs that value and not the file. Records are mended in place.
 */
type Fields = Record<string, unknown>
const isGiven = (value: unknown) => value !== undefined && value !== null

/** Leaves only records in a list, and takes away what is no list. */
export function soundList(holder: Fields, field: string): Fields[] {
  const list = holder[field]
  if (!Array.isArray(list)) {
    if (list !== undefined) delete holder[field]
    return []
  }
  if (!list.every(isRecord)) holder[field] = list.filter(isRecord)
  return holder[field] as Fields[]
}
/** A number is taken as it reads; anything else that is no text gives way to `otherwise`. */
export function soundText(holder: Fields, field: string, otherwise: string): void {
  const value = holder[field]
  if (value !== undefined && typeof value !== 'string')
    holder[field] = typeof value === 'number' ? String(value) : otherwise
}
function soundPart(holder: Fields, field: string): Fields | null {
  const part = holder[field]
  if (isRecord(part)) return part
  if (isGiven(part)) delete holder[field]
  return null
}

const layerParts = ['text', 'shape', 'vector', 'image', 'frame', 'group']
function mendLayer(layer: Fields): void {
  soundText(layer, 'name', 'Layer')
  soundList(layer, 'masks')
  for (const holder of [layer, ...layerParts.map((name) => soundPart(layer, name))]) {
    if (holder) for (const field of ['fills', 'strokes']) soundList(holder, field)
  }
  const { text } = layer
  if (!isRecord(text)) return
  if (!isRecord(text.content)) soundText(text, 'content', '')
  if (isGiven(text.fontFamily) && typeof text.fontFamily !== 'string') text.fontFamily = 'Inter'
}

function mendSlide(slide: Fields, index: number): void {
  soundText(slide, 'name', `Slide ${index + 1}`)
  soundText(slide, 'notes', '')
  for (const field of ['textFlows', 'credits', 'actions', 'triggers']) dropGaps(slide, field)
  const variants = soundPart(slide, 'variants') ?? {}
  for (const [key, variant] of Object.entries(variants)) if (!isRecord(variant)) delete variants[key]
  for (const holder of [slide, ...(Object.values(variants) as Fields[])]) soundList(holder, 'layers').forEach(mendLayer)
}

function mendFile(file: Fields, name: string): void {
  soundText(file, 'name', name)
  // Without its list the file would open empty, and be saved so.
  if (Array.isArray(file.slides)) soundList(file, 'slides').forEach(mendSlide)
  soundList(file, 'availableFormats')
  for (const arrangement of soundList(file, 'arrangements')) soundText(arrangement, 'name', 'Arrangement')
}

function mendManifest(manifest: Fields, folderName: string): void {
  soundText(manifest, 'name', folderName)
  if (manifest.files === undefined) return
  const isNamed = ({ filename, name }: Fields) => typeof filename === 'string' || typeof name === 'string'
  manifest.files = soundList(manifest, 'files').filter(isNamed)
  const settings = soundPart(manifest, 'settings')
  if (settings) for (const field of ['availableLanguages', 'availableFormats']) dropGaps(settings, field)
}
/** For lists whose entries need not be records. */
function dropGaps(holder: Fields, field: string): void {
  const list = holder[field]
  if (Array.isArray(list)) holder[field] = list.filter(isGiven)
  else if (list !== undefined) delete holder[field]
}

function mendAssetList(list: Fields): void {
  const assets = soundPart(list, 'assets') ?? {}
  for (const [hash, entry] of Object.entries(assets)) {
    if (isRecord(entry)) soundText(entry, 'originalName', hash)
    else delete assets[hash]
  }
}

/** What was read from `path`, as the rest of the program may take it. Files of other kinds stay as they are. */
export function soundRecord<T>(path: string, value: T): T {
  if (!isRecord(value)) return value
  const [name = '', folder = 'Untitled'] = path.split(/[/\\]/).filter(Boolean).reverse()
  if (name === 'project.hesk') mendManifest(value, folder)
  else if (name.endsWith('.hesk')) mendFile(value, name.slice(0, -'.hesk'.length))
  else if (name === 'assets.json') mendAssetList(value)
  return value
}
