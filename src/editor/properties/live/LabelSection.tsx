import Box from '@mui/material/Box'
import { useState } from 'react'
import { useShallow } from 'zustand/react/shallow'
import type { SwatchRef } from '../../../fills/swatchRef.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { bindingToken, boundVariableOf, textBindingOf } from '../../../layers/textBinding.ts'
import { ProviderItemPicker, type PickedItem } from '../../../ui/actions/ProviderItemPicker.tsx'
import { ColorRow } from '../../../ui/colors/ColorRow.tsx'
import { CommitTextField } from '../../../ui/fields/CommitTextField.tsx'
import { SegmentedControl, segmentsOf } from '../../../ui/fields/SegmentedControl.tsx'
import { readLanguages } from '../../canvas/typing/textBox.ts'
import { shownWords, typedPatch } from '../../canvas/typing/writeText.ts'
import { getLayerColor, getLayerColorRef, withLayerColor } from '../layerPaint.ts'
import { thenStep, type SectionProps } from '../section.ts'
import { withBinding } from './TextSource.tsx'

const modes = segmentsOf({ value: 'Value', source: 'Data source' })

function DataSource({ layer, onTextChange, pushHistory }: SectionProps) {
  const variable = boundVariableOf(layer)
  const words = shownWords(layer.text!, readLanguages(useEditorStore.getState()))
  const pick = thenStep((item: PickedItem | null) => {
    const template = item && bindingToken(item.providerId, item.itemId)
    onTextChange(
      withBinding(
        layer,
        template
          ? { enabled: true, source: 'manual', provider: undefined, template, fallback: words }
          : { enabled: false },
      ),
    )
  })
  return (
    <>
      <Box
        sx={{
          border: '1px solid var(--border-default)',
          borderRadius: 'var(--radius-sm)',
          '& [role=listbox]': { maxHeight: 200 },
        }}
      >
        <ProviderItemPicker
          type="variable"
          selected={variable && { providerId: variable.providerId, itemId: variable.variableId ?? '' }}
          onChange={pick}
        />
      </Box>
      <CommitTextField
        label="Fallback"
        liveWrite
        value={textBindingOf(layer)?.fallback ?? ''}
        onChange={(fallback) => onTextChange(withBinding(layer, { enabled: true, fallback }))}
        onCommit={pushHistory}
      />
    </>
  )
}

/** The words on a button. */
export default function LabelSection(props: SectionProps) {
  const { layer, onTextChange, pushHistory } = props
  const text = layer.text!
  const languages = useEditorStore(useShallow(readLanguages))
  const isBound = textBindingOf(layer) !== undefined
  const [chosen, setChosen] = useState<{ mode: string; isBound: boolean } | null>(null)
  const mode = chosen?.isBound === isBound ? chosen.mode : isBound ? 'source' : 'value'
  const type = (words: string) => {
    const typed = typedPatch(layer, words, languages)?.text ?? { content: words }
    onTextChange({ ...typed, ...(isBound && withBinding(layer, { enabled: false })) })
  }
  const asText: Layer = { ...layer, type: 'text' }
  const paint = (color: string, colorRef?: SwatchRef) =>
    onTextChange({ fills: withLayerColor(asText, color, colorRef).text!.fills!, colorRef })
  const color = getLayerColor(asText)
  return (
    <>
      <SegmentedControl
        label="Where the label comes from"
        value={mode}
        options={modes}
        onChange={(next) => setChosen({ mode: next, isBound })}
      />
      {mode === 'value' ? (
        <CommitTextField
          label="Label"
          liveWrite
          value={shownWords(text, languages)}
          onChange={type}
          onCommit={pushHistory}
        />
      ) : (
        <DataSource {...props} />
      )}
      <ColorRow
        label="Text color"
        color={color && color !== 'transparent' ? color : ((text['color'] as string | undefined) ?? '#ffffff')}
        colorRef={(text['colorRef'] as SwatchRef | undefined) ?? getLayerColorRef(asText)}
        onChange={paint}
        onChangeComplete={pushHistory}
      />
    </>
  )
}
