import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useDeferredValue, useMemo, useState, type MouseEvent } from 'react'
import { useShallow } from 'zustand/react/shallow'
import { defaultThemeMode } from '../../fills/swatches.ts'
import type { Swatch } from '../../fills/swatchRef.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { computeSwatchPanelLists, type SwatchScope } from '../../layers/swatches/swatchPanelLists.ts'
import { NameDialog } from '../../ui/dialogs/NameDialog.tsx'
import { Hint } from '../../ui/fields/fieldLayout.tsx'
import { SegmentedControl, segmentsOf } from '../../ui/fields/SegmentedControl.tsx'
import { SelectField } from '../../ui/fields/SelectField.tsx'
import { EditColorDialog, EditFontDialog, EditGradientDialog } from './editDialogs.tsx'
import { ReplaceSwatchDialog } from './ReplaceSwatchDialog.tsx'
import { EditStyleDialog } from './styles/EditStyleDialog.tsx'
import { applySwatch, deleteSwatch, previewSwatch, putSwatchBack, replaceSwatch, saveSwatch } from './swatchActions.ts'
import { RoleSlotMenu, SwatchContextMenu } from './SwatchContextMenu.tsx'
import { GroupHeading, SwatchGrid, SwatchKindGroups } from './swatchLists.tsx'

const { getState: get } = useEditorStore
const scopes = segmentsOf({ slide: 'Slide', file: 'File', project: 'Project' })
type Opened = { kind: 'menu' | 'roles' | 'edit' | 'replace'; swatch: Swatch; at: { left: number; top: number } }

/** Other values of the same swatches, as for a light and a dark room. */
function ThemeModes() {
  const [modes, active] = useEditorStore(useShallow((state) => [state.themeModes, state.activeThemeMode] as const))
  const [isNaming, setNaming] = useState(false)
  const options = modes.map((mode) => [mode, mode === defaultThemeMode ? 'Default mode' : mode] as const)
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr) auto', gap: 1, alignItems: 'center' }}>
      <SelectField label="Mode" value={active} options={options} onChange={(mode) => get().setActiveThemeMode(mode)} />
      <Button size="small" onClick={() => setNaming(true)}>
        Add mode
      </Button>
      {isNaming && (
        <NameDialog
          title="Add mode"
          label="Name"
          submitLabel="Add"
          onClose={() => setNaming(false)}
          onSubmit={(name) => (get().addThemeMode(name), setNaming(false))}
        />
      )}
    </Box>
  )
}

function EditDialog({ swatch, onClose }: { swatch: Swatch; onClose: () => void }) {
  const mode = useEditorStore((state) => state.activeThemeMode)
  const props = {
    open: true,
    swatch: { ...swatch, value: swatch.modes?.[mode] ?? swatch.value },
    onCancel: () => (putSwatchBack(swatch), onClose()),
    onSave: (edited: Swatch) => (saveSwatch(swatch, edited), onClose()),
  }
  const preview = (value: unknown) => previewSwatch(swatch, value)
  if (swatch.kind === 'color') return <EditColorDialog {...props} onPreview={preview} />
  if (swatch.kind === 'font') return <EditFontDialog {...props} onPreview={(family) => preview({ family })} />
  return swatch.kind === 'gradient' ? (
    <EditGradientDialog {...props} onPreview={preview} />
  ) : (
    <EditStyleDialog {...props} />
  )
}

function OpenedOnSwatch({
  opened,
  scope,
  setOpened,
}: {
  opened: Opened
  scope: SwatchScope
  setOpened: (opened: Opened | null) => void
}) {
  const { kind, swatch, at } = opened
  const { swatches, isThemeProject } = get()
  const [close, open] = [() => setOpened(null), (next: Opened['kind']) => () => setOpened({ ...opened, kind: next })]
  if (kind === 'edit') return <EditDialog swatch={swatch} onClose={close} />
  if (kind === 'roles') return <RoleSlotMenu swatchId={swatch.id} anchorPosition={at} onClose={close} />
  if (kind === 'replace')
    return (
      <ReplaceSwatchDialog
        open
        target={swatch}
        candidates={Object.values(swatches)}
        defaultScope={scope}
        onCancel={close}
        onConfirm={(choice) => (close(), replaceSwatch(swatch, swatches[choice.replacementSwatchId]!, choice.scope))}
      />
    )
  const hasDialog = ['color', 'font', 'gradient'].includes(swatch.kind) || swatch.kind.endsWith('-style')
  return (
    <SwatchContextMenu
      open
      {...{ swatch, isThemeProject }}
      anchorPosition={at}
      canEdit={hasDialog && (swatch.permissions.editable || (isThemeProject && swatch.unlocked === true))}
      onClose={close}
      onApply={() => void applySwatch(swatch)}
      onPromote={() => get().lockLiteralSwatch(swatch)}
      onReplace={open('replace')}
      onEdit={open('edit')}
      onAssignRole={open('roles')}
      onDuplicate={() => get().duplicateSwatch(swatch.id)}
      onTogglePin={() => get().updateSwatch(swatch.id, { pinned: !swatch.pinned })}
      onToggleUnlock={swatch.permissions.editable ? undefined : () => get().toggleSwatchUnlock(swatch.id)}
      onDelete={() => void deleteSwatch(swatch)}
    />
  )
}

export function SwatchesTab({ search }: { search: string }) {
  const [scope, setScope] = useState<SwatchScope>('file')
  const [opened, setOpened] = useState<Opened | null>(null)
  const live = useEditorStore(
    useShallow(({ swatches, slides, layers, activeSlideId, activeFileId }) => ({
      swatches,
      slides,
      layers,
      activeSlideId,
      activeFileId,
    })),
  )
  // Every slide is looked through, which must not hold up a drag on the canvas.
  const input = useDeferredValue(live)
  const { roleSwatches, mainSwatches } = useMemo(
    () => computeSwatchPanelLists({ ...input, scope, search }),
    [input, scope, search],
  )
  const actions = {
    onApply: (swatch: Swatch) => void applySwatch(swatch),
    onContextMenu: ({ clientX: left, clientY: top }: MouseEvent, swatch: Swatch) =>
      setOpened({ kind: 'menu', swatch, at: { left, top } }),
  }
  return (
    <>
      <SegmentedControl label="Swatches in use in" value={scope} options={scopes} onChange={setScope} />
      <SwatchKindGroups
        swatches={mainSwatches}
        emptyHint={search.trim() ? 'No swatch has that name.' : 'Colors, fonts and pictures that you use appear here.'}
        {...actions}
      />
      {roleSwatches.length > 0 && (
        <section>
          <GroupHeading>{`Theme roles · ${roleSwatches.length}`}</GroupHeading>
          <SwatchGrid swatches={roleSwatches} {...actions} />
        </section>
      )}
      <Hint>Click to apply, or drag onto a layer. Right-click to lock, edit or replace.</Hint>
      <ThemeModes />
      {opened && <OpenedOnSwatch {...{ opened, scope, setOpened }} />}
    </>
  )
}
