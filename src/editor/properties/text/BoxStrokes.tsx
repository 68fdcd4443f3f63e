import Add from '@mui/icons-material/Add'
import { useCallback, useRef } from 'react'
import { FieldRow } from '../../../ui/fields/fieldLayout.tsx'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import { isBehindLetters } from '../layerPaint.ts'
import type { SectionProps } from '../section.ts'
import { StrokesPanel } from '../strokes/strokes.section.tsx'

/** The strokes around a text's box or its lines: a new one follows the colour behind the letters. */
export function BoxStrokes(props: SectionProps) {
  const { fills = [], backgroundAdjust } = props.layer.text!
  const ground = fills.find(isBehindLetters)
  const add = useRef<() => void>(undefined)
  const register = useCallback((next: () => void) => {
    add.current = next
  }, [])
  return (
    <>
      <FieldRow label="Box strokes">
        <IconToggle name="Add box stroke" onClick={() => add.current?.()}>
          <Add />
        </IconToggle>
      </FieldRow>
      <StrokesPanel
        {...props}
        embedded
        scopeFilter="box"
        onRegisterAdd={register}
        seedScope={ground?.scope ?? 'box'}
        seedAdjust={ground?.adjust ?? backgroundAdjust}
      />
    </>
  )
}
