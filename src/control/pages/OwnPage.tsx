import Box from '@mui/material/Box'
import { lazy, Suspense, useMemo } from 'react'
import type { ControlPage, PageLook } from '../../hooks/editorStore/controlPagesSlice.ts'
import { defaultLayoutTheme } from '../../hooks/home/homePage.ts'
import * as tree from '../../hooks/home/layoutTree.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { SurfaceContext, type LayoutController } from '../../ui/surface/surface.ts'
import { SurfacePage } from '../../ui/surface/SurfacePage.tsx'
import { ctrlUpdatePage } from './controlPages.ts'
import { controlWidgets } from './controlWidgets.tsx'

const LayoutEditor = lazy(async () => ({ default: (await import('../../ui/surface/LayoutEditor.tsx')).LayoutEditor }))
const { getState, setState } = useEditorStore

const changeDraft = (patchOf: (draft: PageLook) => Partial<PageLook>) =>
  setState(({ ctrlLayoutDraft: draft }) => ({ ctrlLayoutDraft: draft && { ...draft, ...patchOf(draft) } }))
const inDraft =
  <Values extends unknown[]>(operation: (root: tree.LayoutNode, ...values: Values) => tree.LayoutNode) =>
  (...values: Values) =>
    changeDraft(({ layout }) => ({ layout: operation(layout, ...values) }))

/** The editor stays open with the draft when saving fails. */
async function saveLayout(): Promise<void> {
  const { ctrlActivePageId: pageId, ctrlLayoutDraft: draft } = getState()
  if (pageId && draft && (await ctrlUpdatePage(pageId, draft))) setState({ ctrlLayoutDraft: null })
}

const controller: LayoutController = {
  toggleEditLayout: () => getState().ctrlToggleEditLayout(),
  saveLayout: () => void saveLayout(),
  splitZone: inDraft(tree.splitZone),
  removeZone: inDraft(tree.removeZone),
  resizeZone: inDraft(tree.resizeSplit),
  updateZoneBackground: inDraft(tree.setZoneBackground),
  addComponent: inDraft(tree.addWidget),
  removeComponent: inDraft(tree.removeWidget),
  moveComponent: inDraft(tree.moveWidget),
  duplicateComponent: inDraft(tree.duplicateWidget),
  updateComponentConfig: inDraft(tree.configureWidget),
  updateTheme: (patch) => changeDraft(({ theme }) => ({ theme: { ...defaultLayoutTheme, ...theme, ...patch } })),
}

/** A control page that the operator laid out. */
export function OwnPage({ page }: { page: ControlPage }) {
  const draft = useEditorStore((state) => state.ctrlLayoutDraft)
  const surface = useMemo(() => ({ page: draft ?? page, controller, widgets: controlWidgets }), [draft, page])
  const { pageBgColor } = surface.page.theme ?? defaultLayoutTheme
  return (
    <Box
      component="main"
      aria-label={page.name}
      sx={{ height: '100%', display: 'flex', flexDirection: 'column', bgcolor: pageBgColor }}
    >
      <SurfaceContext value={surface}>
        <Suspense fallback={<SurfacePage />}>
          {draft ? <LayoutEditor title={`Edit ${page.name}`} /> : <SurfacePage />}
        </Suspense>
      </SurfaceContext>
    </Box>
  )
}
