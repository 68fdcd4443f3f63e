import type * as Y from 'yjs'
import type { Layer } from '../../layers/layer.ts'
import type { VariantAddress } from '../../model/variantKeys.ts'
import { CollabDocument } from './CollabDocument.ts'
import { slidesOf } from './manifest.ts'
import { touchesVariantLayers, type DeepChange } from './relevance.ts'
import { isMap } from './replicatedValues.ts'

export interface ProjectionOptions {
  doc: Y.Doc
  getActiveKey: () => VariantAddress | null
  /** Must not write to the document that it is fed from, nor change the layers: unchanged ones come again. */
  applyLayers: (layers: Layer[], address: VariantAddress) => void
  onError: (error: unknown) => void
}
export interface CollabProjection {
  /** Applies the layers of the address that is active now. */
  rebind(): void
  flushNow(): void
  destroy(): void
}

/** Copies the active variant's layers out of the document whenever anybody changes them. */
export function createCollabProjection({
  doc,
  getActiveKey,
  applyLayers,
  onError,
}: ProjectionOptions): CollabProjection {
  const reader = CollabDocument.fromDoc(doc)
  const slides = slidesOf(doc)
  /** A drag changes one layer of many: the others are not read again on every move. */
  const read = new WeakMap<object, Layer>()
  const slideOf = ({ slideId }: VariantAddress) =>
    slides?.toArray().find((slide) => isMap(slide) && slide.get('id') === slideId)
  let shownSlide: unknown
  let isRunning = false
  let isDestroyed = false

  const apply = (address: VariantAddress) => {
    if (isRunning) {
      onError(
        new Error(
          'collabDocument/projection: reentrant apply detected — applyLayers (or a rebind triggered from within it) ' +
            'fired while a previous apply for this projection was still running; the nested call was ignored. ' +
            'applyLayers must not synchronously mutate the doc it is projecting.',
        ),
      )
      return
    }
    isRunning = true
    shownSlide = slideOf(address)
    try {
      applyLayers(reader.hasVariant(address) ? reader.getLayers(address, read) : [], address)
    } catch (error) {
      onError(error)
    } finally {
      isRunning = false
    }
  }
  const observe = (events: Y.YEvent<Y.AbstractType<unknown>>[]) => {
    if (isDestroyed || !slides) return
    for (const event of events)
      for (let changed: Y.AbstractType<unknown> | null = event.target; changed; changed = changed.parent)
        read.delete(changed)
    if (isRunning) {
      onError(
        new Error(
          'collabDocument/projection: doc change observed while an apply was already running; ignoring (see the ' +
            'reentrancy note on runApplyLayers).',
        ),
      )
      return
    }
    const address = getActiveKey()
    if (!address) return
    // Deleted and brought back by others, the open slide is another entry of the list, with layers of its own.
    const slide = slideOf(address)
    const isAnother = slide !== undefined && shownSlide !== undefined && slide !== shownSlide
    const isRelevant = (event: DeepChange) =>
      event.path.length ? touchesVariantLayers(event, slides, address) : isAnother
    if ((events as DeepChange[]).some(isRelevant)) apply(address)
  }
  slides?.observeDeep(observe as never)

  return {
    rebind() {
      const address = isDestroyed ? null : getActiveKey()
      if (address) apply(address)
    },
    flushNow() {},
    destroy() {
      if (!isDestroyed) slides?.unobserveDeep(observe as never)
      isDestroyed = true
    },
  }
}
