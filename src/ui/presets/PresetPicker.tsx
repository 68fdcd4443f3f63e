import BookmarkAddOutlined from '@mui/icons-material/BookmarkAddOutlined'
import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import { useState, type ReactNode } from 'react'
import { FieldButton } from '../fields/FieldButton.tsx'
import { IconToggle } from '../fields/IconToggle.tsx'
import { MenuField } from '../fields/SearchableSelect.tsx'
import { SearchMenu, type MenuGroup, type MenuRow } from '../fields/SearchMenu.tsx'
import type { Preset } from './presetStore.ts'
import { SaveNameRow } from './SaveNameRow.tsx'

interface Props<Value> {
  presets: readonly Preset<Value>[]
  /** The one that the present settings are. */
  activeId?: string | undefined
  onApply: (preset: Preset<Value>) => void
  onSave: (name: string) => void
  onDelete: (id: string) => void
  renderPreview?: (preset: Preset<Value>) => ReactNode
  defaultCategory?: string
  userCategory?: string
  saveLabel?: string
  namePlaceholder?: string
  label?: string
  /** Shown in the place of the active preset's name. */
  valueLabel?: string
  valuePreview?: ReactNode
  trailing?: ReactNode
  disabled?: boolean
}

function groupsFor<Value>(props: Props<Value>, query: string): MenuGroup[] {
  const { presets, activeId, renderPreview, defaultCategory = 'Presets', userCategory = 'My Presets' } = props
  const found = presets.filter(({ name }) => name.toLowerCase().includes(query.trim().toLowerCase()))
  const rowOf = (preset: Preset<Value>): MenuRow => ({
    key: preset.id,
    label: preset.name,
    icon: renderPreview?.(preset),
    isChosen: preset.id === activeId,
    choose: () => props.onApply(preset),
    trailing: !preset.isBuiltIn && (
      <FieldButton name={`Delete preset ${preset.name}`} isDestructive onClick={() => props.onDelete(preset.id)}>
        <Close />
      </FieldButton>
    ),
  })
  const builtIn = found.filter(({ isBuiltIn }) => isBuiltIn)
  const headerOf = ({ category = defaultCategory }: Preset<Value>) => category
  return [
    ...Array.from(new Set(builtIn.map(headerOf)), (header) => ({
      header,
      rows: builtIn.filter((preset) => headerOf(preset) === header).map(rowOf),
    })),
    { header: userCategory, rows: found.filter(({ isBuiltIn }) => !isBuiltIn).map(rowOf) },
  ]
}

/** Applies, finds, saves and deletes the presets of a panel. */
export function PresetPicker<Value>(props: Props<Value>) {
  const { presets, activeId, label, valueLabel, disabled = false, saveLabel = 'Save current as preset' } = props
  const [isSaving, setIsSaving] = useState(false)
  const name = label ?? 'Preset'
  const menu = (anchor: HTMLElement, onClose: () => void) => (
    <SearchMenu
      {...{ anchor, onClose, name }}
      placeholder="Search presets…"
      search={(query) => ({ groups: groupsFor(props, query) })}
      nothingFound={(query) => `No presets match "${query}"`}
    />
  )
  return (
    <>
      <Box sx={{ display: 'flex', gap: 0.5, '& > button[aria-haspopup]': { flex: 1 } }}>
        <MenuField {...{ label, name, disabled, menu }}>
          {props.valuePreview}
          {valueLabel ?? presets.find(({ id }) => id === activeId)?.name ?? 'Custom'}
        </MenuField>
        <IconToggle name={saveLabel} isOn={isSaving} disabled={disabled} onClick={() => setIsSaving(!isSaving)}>
          <BookmarkAddOutlined />
        </IconToggle>
        {props.trailing}
      </Box>
      {isSaving && (
        <SaveNameRow placeholder={props.namePlaceholder} onSave={props.onSave} onClose={() => setIsSaving(false)} />
      )}
    </>
  )
}
