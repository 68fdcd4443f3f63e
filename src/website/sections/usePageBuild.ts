import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { StoreFile, StoreSlide } from '../../model/records.ts'
import { assembledPageKey, assembleSitePageLayers, readSitePage, type SectionResolver } from '../sitePage.ts'
import { resolveReference, variantOfDesign } from './useProjectDesigns.ts'

const rebuildAfterMs = 300
const { getState } = useEditorStore

export function writePage(fileId: string, fields: Record<string, unknown>): void {
  const stored = getState().files.find(({ id }) => id === fileId)?.page
  getState().setFilePageBag(fileId, {
    route: '/',
    sections: [],
    assembledHeight: undefined,
    assembledKey: undefined,
    ...stored,
    ...fields,
  })
}

/** Builds the page onto the canvas whenever its sections change, and knows what keeps it from that. */
export function usePageBuild(file: StoreFile, slides: readonly StoreSlide[]) {
  const files = useEditorStore((state) => state.files)
  const ownSlide = useEditorStore((state) => state.slides.find(({ id }) => id === state.activeSlideId))
  const { canvasSize: defaultSize = { width: 1920, height: 1080 }, backgroundColor } =
    (ownSlide && variantOfDesign(ownSlide)) ?? {}
  const { page } = file
  const assembled = useMemo(() => {
    const resolve: SectionResolver = (address) => {
      const found = resolveReference(address, slides, files)
      return found.state === 'resolved' ? variantOfDesign(found.slide, address.formatId) : undefined
    }
    return assembleSitePageLayers({ page, defaultSize, backgroundColor }, resolve)
  }, [page, defaultSize, backgroundColor, slides, files])
  const { sections, assembledKey } = readSitePage(file)!
  const isPending = (index: number) => {
    const section = sections[index]!
    return 'ref' in section && resolveReference(section.ref, slides, files).state === 'unloaded'
  }
  const failures = assembled.sections.flatMap((status, index) => (status.ok || isPending(index) ? [] : status.reason))
  const pending = sections.filter((_section, index) => isPending(index)).length
  const isResolved = !failures.length && !pending
  const [builtCount, setBuiltCount] = useState<number | null>(null)

  const rebuild = () => {
    // Another file's layers would be replaced.
    if (getState().activeFileId !== file.id || getState().activeSlideId !== ownSlide?.id) return
    getState().setLayers(assembled.layers)
    writePage(file.id, { assembledHeight: assembled.height, assembledKey: assembledPageKey(assembled) })
    setBuiltCount(assembled.sections.length)
  }
  const rebuildIfResolved = useEffectEvent(() => isResolved && rebuild())
  const list = JSON.stringify(sections)
  const lastList = useRef(list)
  useEffect(() => {
    if (lastList.current === list) return
    lastList.current = list
    const timer = setTimeout(rebuildIfResolved, rebuildAfterMs)
    return () => clearTimeout(timer)
  }, [list])

  const isStale =
    isResolved && sections.length > 0 && assembledKey !== undefined && assembledKey !== assembledPageKey(assembled)
  return { failures, pending, isStale, builtCount: isResolved ? builtCount : null, rebuild }
}
