import { mergeAttributes, Node, type Editor, type NodeViewRenderer } from '@tiptap/core'
import type { PlaceableMedia } from '../../projectFolder/assets/placeableMedia.ts'
import { generateUuid } from '../../../model/ids.ts'
import { getCurrentProjectService } from '../../projectFolder/project/ProjectService.ts'
import { mediaOfNode, type DocumentMedia } from '../highlights/highlightRuns.ts'
import { htmlAttributes } from './textAttributes.ts'

export interface SlideButtonOptions {
  /** The id of the slide that was made from it. */
  getSlideStatus: (mediaId: string) => string | null
  onMakeSlide: (media: DocumentMedia) => void
  onShowSlide: (slideId: string) => void
  /** Answers how to stop. */
  followSlides: (listener: () => void) => () => void
}
const noSlides = (): SlideButtonOptions => ({
  getSlideStatus: () => null,
  onMakeSlide: () => {},
  onShowSlide: () => {},
  followSlides: () => () => {},
})
const style = 'max-width: 100%; height: auto; max-height: 480px'
const sharedAttributes = {
  src: 'src',
  title: 'title',
  mediaId: 'data-media-id',
  assetHash: 'data-asset-hash',
  sourceUrl: 'data-source-url',
}

/** The address that was stored with a medium of the project ended with the window that made it. */
export async function currentMediaAddress({ src, assetHash }: { src: string; assetHash?: string }): Promise<string> {
  const assets = getCurrentProjectService()?.assetService
  return (assetHash && (await assets?.getAssetUrl(assetHash).catch(() => null))) || src
}

function createMakeSlideButton(media: DocumentMedia, options: SlideButtonOptions) {
  const button = Object.assign(document.createElement('button'), {
    type: 'button',
    className: 'document-media-make-slide',
    contentEditable: 'false',
  })
  const relabel = () => void (button.textContent = options.getSlideStatus(media.mediaId) ? 'Show slide' : 'Make slide')
  button.addEventListener('mousedown', (event) => event.preventDefault())
  button.addEventListener('click', () => {
    const slideId = options.getSlideStatus(media.mediaId)
    if (slideId) options.onShowSlide(slideId)
    else options.onMakeSlide(media)
  })
  relabel()
  return { button, destroy: options.followSlides(relabel) }
}

const mediaView =
  (tag: 'img' | 'video', options: SlideButtonOptions): NodeViewRenderer =>
  ({ node }) => {
    const { src, alt, title, assetHash } = node.attrs as Record<string, string | undefined>
    const dom = document.createElement('div')
    dom.className = tag === 'img' ? 'document-media-wrapper' : 'document-media-wrapper document-media-wrapper-block'
    const own = tag === 'img' ? { alt: alt ?? '' } : { controls: true, preload: 'metadata' }
    const element = Object.assign(document.createElement(tag), own, { title: title ?? '' })
    element.style.cssText = style
    void currentMediaAddress({ src: src ?? '', assetHash }).then((address) => (element.src = address))
    const media = mediaOfNode(node)
    const made = media && createMakeSlideButton(media, options)
    dom.append(element, ...(made ? [made.button] : []))
    return { dom, stopEvent: ({ target }) => target === made?.button, destroy: () => made?.destroy() }
  }

export const image = Node.create<SlideButtonOptions>({
  name: 'image',
  group: 'block',
  draggable: true,
  addOptions: noSlides,
  addAttributes: () => htmlAttributes({ ...sharedAttributes, alt: 'alt' }),
  parseHTML: () => [{ tag: 'img[src]:not([src=""])' }],
  renderHTML: ({ HTMLAttributes }) => ['img', mergeAttributes(HTMLAttributes, { style })],
  addNodeView() {
    return mediaView('img', this.options)
  },
})

export const documentVideo = Node.create<SlideButtonOptions>({
  name: 'documentVideo',
  group: 'block',
  atom: true,
  draggable: true,
  addOptions: noSlides,
  addAttributes: () => htmlAttributes(sharedAttributes),
  parseHTML: () => [{ tag: 'video[data-document-video]' }],
  renderHTML({ HTMLAttributes }) {
    const own = { 'data-document-video': '', class: 'document-video', controls: 'true', preload: 'metadata', style }
    return ['video', mergeAttributes(HTMLAttributes, own)]
  },
  addNodeView() {
    return mediaView('video', this.options)
  },
})

export function insertDocumentMedia(editor: Editor, media: PlaceableMedia, sourceUrl: string | null = null): void {
  const { kind, src, name = null, assetHash = null } = media
  const attrs = { src, mediaId: generateUuid(), assetHash, sourceUrl }
  const node =
    kind === 'video'
      ? { type: 'documentVideo', attrs: { ...attrs, title: name } }
      : { type: 'image', attrs: { ...attrs, alt: name ?? sourceUrl } }
  // The cursor goes on below it: the next letter would replace a medium that is selected.
  editor
    .chain()
    .focus()
    .insertContent([node, { type: 'paragraph' }])
    .run()
}
