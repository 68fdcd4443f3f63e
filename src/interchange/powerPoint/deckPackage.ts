import type { Archive } from '../../services/projectFolder/packages/archive.ts'
import { childrenOf, parseXml, type Maybe, type XmlElement } from './xml.ts'

interface Relationship {
  /** The last word of its type, such as "image" or "slideLayout". */
  kind: string
  path: string
}
export interface DeckPart {
  root: XmlElement
  /** By id; those that lead out of the package are left out. */
  relationships: Map<string, Relationship>
}

const folderOf = (path: string) => path.slice(0, path.lastIndexOf('/') + 1)

function resolveTarget(folder: string, target: string): string {
  const segments: string[] = []
  for (const segment of (target.startsWith('/') ? target : folder + target).split('/')) {
    if (segment === '..') segments.pop()
    else if (segment && segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}

/** The XML parts of a deck, each read once: most slides share their layout, master and theme. */
export class DeckPackage {
  private readonly archive: Archive
  private readonly parts = new Map<string, Promise<DeckPart | undefined>>()
  constructor(archive: Archive) {
    this.archive = archive
  }

  /** Undefined for one that is missing or damaged. */
  part(path: string): Promise<DeckPart | undefined> {
    if (!this.parts.has(path)) this.parts.set(path, this.readPart(path))
    return this.parts.get(path)!
  }
  async related(from: DeckPart | undefined, kind: string): Promise<DeckPart | undefined> {
    const found = [...(from?.relationships.values() ?? [])].find((one) => one.kind === kind)
    return found && this.part(found.path)
  }

  private async readXml(path: string): Promise<Maybe> {
    try {
      const bytes = await this.archive.read(path)
      return bytes ? parseXml(new TextDecoder().decode(bytes)) : undefined
    } catch {
      return undefined
    }
  }
  private async readPart(path: string): Promise<DeckPart | undefined> {
    const root = await this.readXml(path)
    if (!root) return undefined
    const folder = folderOf(path)
    const listed = await this.readXml(`${folder}_rels/${path.slice(folder.length)}.rels`)
    const relationships = new Map<string, Relationship>()
    for (const { attributes } of childrenOf(listed, 'Relationship')) {
      const { Id: id, Type: type = '', Target: target, TargetMode: mode } = attributes
      if (id && target && mode !== 'External')
        relationships.set(id, { kind: type.split('/').at(-1)!, path: resolveTarget(folder, target) })
    }
    return { root, relationships }
  }
}
