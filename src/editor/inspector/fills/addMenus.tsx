import { useState } from 'react'
import { createFill } from '../../../fills/createFill.ts'
import {
  EFFECT_GROUP_LABELS,
  getEssentialEffectsByGroup,
  getMoreEffectsByGroup,
  type EffectCatalogEntry,
} from '../../../fills/effectCatalog.ts'
import type { Fill } from '../../../fills/fill.ts'
import {
  countMotionFills,
  createLiveInputFillProps,
  createMotionFillProps,
  FILL_TYPE_OPTIONS,
  MAX_MOTION_FILLS,
  MOTION_FILL_LIMIT_TEXT,
} from '../../../fills/fillMenu.ts'
import { findImageBearingSlot } from '../../../layers/imagePlacement.ts'
import type { Layer } from '../../../layers/layer.ts'
import { AddMenuButton } from '../../../ui/fields/AddMenuButton.tsx'
import { rankSearchEntries } from '../../../ui/fields/rankSearchEntries.ts'
import { SearchMenu, type MenuGroup, type MenuRow } from '../../../ui/fields/SearchMenu.tsx'
import { pickMedia } from '../../properties/pickMedia.ts'
import { kindOfFill } from './fillKinds.tsx'
import { withMedia } from './mediaEdits.ts'

type Add = (fill: Fill) => void

export function AddFillButton({ fills, onAdd }: { fills: readonly Fill[]; onAdd: Add }) {
  const rowOf = (type: string, fields: Partial<Fill> = {}) => {
    const { label, icon } = kindOfFill({ type, ...fields })
    const choose = async () => {
      const fill = createFill(type, fields)
      if (fields.video || (type !== 'image' && type !== 'video')) return onAdd(fill)
      const media = await pickMedia(type as 'image' | 'video')
      if (media) onAdd({ ...fill, ...withMedia(fill, media) })
    }
    return { key: label, label, icon, choose }
  }
  const refusal = countMotionFills(fills) >= MAX_MOTION_FILLS ? MOTION_FILL_LIMIT_TEXT : undefined
  const rows = [
    ...FILL_TYPE_OPTIONS.map(({ type }) => rowOf(type)),
    rowOf('video', createLiveInputFillProps()),
    { ...rowOf('video', createMotionFillProps()), refusal },
  ]
  return <AddMenuButton label="Add fill" rows={rows} />
}

interface EffectProps {
  layer: Layer | undefined
  /** Where not all effects can be had. */
  isOffered?: ((entry: EffectCatalogEntry) => boolean) | undefined
  onAdd: Add
}

function EffectMenu({
  layer,
  isOffered = () => true,
  onAdd,
  ...menu
}: EffectProps & { anchor: HTMLElement; onClose: () => void }) {
  const [showsMore, setShowsMore] = useState(false)
  const groupsOf = (list: typeof getMoreEffectsByGroup): MenuGroup[] =>
    Array.from(list(layer?.type, !!layer && findImageBearingSlot(layer) !== null), ([group, entries]) => ({
      header: EFFECT_GROUP_LABELS[group],
      rows: entries
        .filter(isOffered)
        .map(({ type, label }) => ({ key: type, label, choose: () => onAdd(createFill(type)) })),
    }))
  const more: MenuRow = { key: 'more', label: 'More effects…', staysOpen: true, choose: () => setShowsMore(true) }
  const search = (query: string) => {
    const [essential, others] = [groupsOf(getEssentialEffectsByGroup), groupsOf(getMoreEffectsByGroup)]
    if (!query.trim()) return { groups: [...essential, ...(showsMore ? others : [{ rows: [more] }])] }
    const all = [...essential, ...others].flatMap(({ header, rows }) =>
      rows.map((row) => ({ ...row, keywords: [header!.toLowerCase()] })),
    )
    return { groups: [{ rows: rankSearchEntries(all, query) }] }
  }
  return (
    <SearchMenu
      {...menu}
      name="Effects"
      placeholder="Search effects…"
      search={search}
      nothingFound={(query) => `No effects match "${query}"`}
    />
  )
}

export const AddEffectButton = (props: EffectProps) => (
  <AddMenuButton label="Add effect" menu={(anchor, onClose) => <EffectMenu {...{ ...props, anchor, onClose }} />} />
)
