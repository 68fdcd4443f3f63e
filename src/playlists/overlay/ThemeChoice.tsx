import { Suspense, useState } from 'react'
import { OptionsMenu } from '../../app/index.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { ThemeChip, ThemeChooserDialog } from '../../themes/index.ts'

interface Props {
  label: string
  /** The choice made here; without one `inheritedId` holds, else the active theme. */
  themeId: string | undefined
  inheritedId?: string
  chooseText: string
  noneText: string
  isCompact?: boolean
  onChange: (theme: { projectId: string } | undefined) => unknown
}

export function ThemeChoice({ label, themeId, inheritedId, chooseText, noneText, isCompact, onChange }: Props) {
  const activeThemeId = useEditorStore((state) => state.activeThemeId)
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [isChoosing, setChoosing] = useState(false)
  const entries = [
    { label: chooseText, isOn: themeId !== undefined, act: () => setChoosing(true) },
    { label: noneText, isOn: themeId === undefined, act: () => onChange(undefined) },
  ]
  return (
    <>
      <Suspense fallback={null}>
        <ThemeChip
          {...{ label, isCompact }}
          themeId={themeId ?? inheritedId ?? activeThemeId}
          isHighlighted={themeId !== undefined}
          onClick={({ currentTarget }) => setAnchor(currentTarget)}
        />
      </Suspense>
      <OptionsMenu entries={entries} anchor={anchor} close={() => setAnchor(null)} />
      <Suspense fallback={null}>
        {isChoosing && (
          <ThemeChooserDialog
            open
            selectedProjectId={themeId ?? null}
            onPick={(projectId) => void onChange({ projectId })}
            onClose={() => setChoosing(false)}
          />
        )}
      </Suspense>
    </>
  )
}
