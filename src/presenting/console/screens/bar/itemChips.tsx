import { Suspense, useState } from 'react'
import { findArrangement } from '../../../../content/songs/arrangements.ts'
import { keyDistance, keysLike, parseKey, transposeKey } from '../../../../content/songs/keys.ts'
import {
  changeRunningItems,
  renameArrangementInPlaylists,
  runningPlaylist,
} from '../../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { toastService } from '../../../../services/app/toastService.ts'
import { updateItemById } from '../../../../services/playlists/items.ts'
import type { PresentationItem } from '../../../../services/playlists/records.ts'
import type { Arrangement, HeskFile } from '../../../../model/records.ts'
import { stylesSlides } from '../../../../services/themes/themeRecords.ts'
import { ArrangementEditorDialog, type EditedArrangement } from '../../../../songs/index.ts'
import { saveEditedArrangement } from '../../deck/deckEdits.ts'
import { canEditDeck } from '../../deck/writeBack.ts'
import { ChoiceChip, type Entry } from '../controls.tsx'
import { themeEntries, useThemeName } from '../outputs/screenChoices.ts'

interface Props {
  deck: HeskFile
  item: PresentationItem
}

/** The playlist saves it; the console then follows the playlist. */
const changeItem = ({ id }: PresentationItem, change: (item: PresentationItem) => PresentationItem) =>
  changeRunningItems((items) => updateItemById(items, id, (row) => (row.kind === 'item' ? change(row) : row)))

const chooseArrangement = (item: PresentationItem, arrangement: string | undefined) =>
  changeItem(item, ({ ref: { arrangement: _former, ...ref }, ...row }) => ({
    ...row,
    ref: arrangement ? { ...ref, arrangement } : ref,
  }))

export function ArrangementChip({ deck, item }: Props) {
  const [editing, setEditing] = useState<{ initial?: Arrangement } | null>(null)
  const canEdit = useEditorStore(canEditDeck)
  const chosen = item.ref.arrangement?.trim() || undefined
  const own = (deck.arrangements ?? []).map(({ name }) => name.trim()).filter(Boolean)
  const initial = findArrangement(deck.arrangements, chosen)
  const noneLabel = item.ref.source === 'pp' ? 'As in ProPresenter' : 'Original'
  const onSwitchArrangement = (name: string | undefined) => chooseArrangement(item, name)
  const onEditArrangement = () => setEditing({ initial })
  const onNewArrangement = () => setEditing({})
  const option = (name: string | undefined) => ({
    label: name ?? noneLabel,
    isOn: name === chosen,
    act: () => onSwitchArrangement(name),
  })
  const entries = (): Entry[] => [
    'Arrangement',
    ...[...new Set([undefined, ...own, chosen])].map(option),
    canEdit && initial !== undefined && { label: `Edit “${initial.name}”…`, act: onEditArrangement },
    canEdit && { label: 'New arrangement…', act: onNewArrangement },
  ]
  const save = async (edited: EditedArrangement, former: string | null) => {
    if (!(await saveEditedArrangement({ ...edited }, former)))
      return toastService.error('Arrangement could not be saved.')
    setEditing(null)
    await onSwitchArrangement(edited.name)
    if (former && former !== edited.name) await renameArrangementInPlaylists(deck.id, former, edited.name)
  }
  if (!own.length && !chosen && !canEdit) return null
  return (
    <>
      <ChoiceChip
        name="Arrangement"
        testId="header-pill-arrangement-select"
        label={chosen ?? noneLabel}
        isWarning={Boolean(chosen) && !initial}
        entries={entries}
      />
      <Suspense fallback={null}>
        {editing && (
          <ArrangementEditorDialog
            open
            slides={deck.slides.toSorted((a, b) => a.order - b.order)}
            initial={editing.initial}
            existingNames={own}
            onClose={() => setEditing(null)}
            onSave={(edited, former) => void save(edited, former)}
          />
        )}
      </Suspense>
    </>
  )
}

/** The key in which the song is written. */
const songKeyOfItem = ({ deck, item }: Props): string | undefined =>
  [(deck.song as { key?: string } | undefined)?.key, item.pcoOrigin?.keyAtImport].find(parseKey)

export function KeyChip({ deck, item }: Props) {
  const written = songKeyOfItem({ deck, item })
  if (!written) return null
  const keySelected = transposeKey(written, item.transpose ?? 0)
  const onChangeKey = (key: string) =>
    changeItem(item, ({ transpose: _former, ...row }) => {
      const transpose = keyDistance(written, key)
      return transpose ? { ...row, transpose } : row
    })
  const keyOptions = keysLike(written)
  const entries = () => [
    'Key',
    ...keyOptions.map(({ key, label }) => ({
      label: keyDistance(written, key) ? label : `${label} (original)`,
      isOn: !keyDistance(keySelected, key),
      act: () => onChangeKey(key),
    })),
  ]
  return <ChoiceChip name="Key" testId="header-pill-key-select" label={`Key of ${keySelected}`} entries={entries} />
}

export function ItemThemeChip({ item }: Props) {
  const themeOverrideId = item.themeOverride?.projectId ?? null
  const ofPlaylist = useEditorStore((state) => runningPlaylist(state)?.theme?.projectId)
  const noneLabel = ofPlaylist ? 'Playlist’s theme' : 'Own theme'
  const onSetThemeOverride = (projectId: string | null) =>
    changeItem(item, ({ themeOverride: _former, ...row }) =>
      projectId ? { ...row, themeOverride: { projectId } } : row,
    )
  const label = useThemeName(themeOverrideId) ?? noneLabel
  return (
    <ChoiceChip
      name="Theme"
      tip="Theme for this item"
      label={label}
      entries={() => themeEntries(themeOverrideId, noneLabel, onSetThemeOverride, stylesSlides)}
    />
  )
}
