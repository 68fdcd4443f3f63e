import { Suspense, useState } from 'react'
import { OptionsMenu } from '../../ui/menus/OptionsMenu.tsx'
import { ThemeChip, ThemeChooserDialog } from '../../themes/index.ts'

interface Props {
  label: string
  /** The choice made here; without one `inheritedId` holds. */
  themeId: string | undefined
  inheritedId?: string | null
  chooseText: string
  noneText: string
  isCompact?: boolean
  onChange: (theme: { projectId: string } | undefined) => unknown
}

export function ThemeChoice({ label, themeId, inheritedId, chooseText, noneText, isCompact, onChange }: Props) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const [isChoosing, setChoosing] = useState(false)
  const onOpenThemeChooser = () => setChoosing(true)
  const onThemeClear = () => onChange(undefined)
  const entries = [
    { label: chooseText, isOn: themeId !== undefined, act: onOpenThemeChooser },
    { label: noneText, isOn: themeId === undefined, act: onThemeClear },
  ]
  return (
    <>
      <Suspense fallback={null}>
        <ThemeChip
          {...{ label, isCompact }}
          themeId={themeId ?? inheritedId}
          isHighlighted={themeId !== undefined}
          onClick={({ currentTarget }) => setAnchor(currentTarget)}
        />
      </Suspense>
      <OptionsMenu entries={entries} anchor={anchor} close={() => setAnchor(null)} />
      <Suspense fallback={null}>
        {isChoosing && (
          <ThemeChooserDialog
            open
            isForSlides
            selectedProjectId={themeId ?? null}
            onPick={(projectId) => void onChange({ projectId })}
            onClose={() => setChoosing(false)}
          />
        )}
      </Suspense>
    </>
  )
}
