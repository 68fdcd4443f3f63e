import { useMemo, useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { createTextLayer } from '../../../layers/factories.ts'
import type { Layer } from '../../../layers/layer.ts'
import { isTextLayer, type TextLayer } from '../../../renderer/text/textLayout.ts'
import { resolveTextContent } from '../../../text/resolveText.ts'
import { CommitTextField } from '../../../ui/fields/CommitTextField.tsx'
import { SelectField, type SelectOption } from '../../../ui/fields/SelectField.tsx'
import { getLayerColor, withLayerColor } from '../../properties/layerPaint.ts'

type Source = 'slide' | 'live' | 'sample'
const usualSample = 'Good morning,\nand welcome'

const wordsOf = (layer: Layer) => resolveTextContent(layer.text?.content).trim()
/** The one that people will read: that with the most words. */
const mainText = (layers: readonly Layer[] = []): TextLayer | undefined =>
  layers
    .filter(isTextLayer)
    .filter((layer) => layer.visible && wordsOf(layer))
    .toSorted((one, other) => wordsOf(other).length - wordsOf(one).length)[0]

function excerptOf(layer: Layer): string {
  const words = wordsOf(layer).replace(/\s+/g, ' ')
  return `“${words.length > 24 ? `${words.slice(0, 24).trimEnd()}…` : words}”`
}

/** Plain words in the face and the colour of another text. */
export function sampleLayer(words: string, like?: TextLayer): TextLayer {
  const made = createTextLayer(0, 0, words) as TextLayer
  const { fontFamily, fontWeight, fontStyle } = (like ?? made).text
  const text = { ...made.text, fontFamily, fontWeight, fontStyle, fontSize: 72, align: 'center' as const }
  const layer = { ...made, width: 1400, height: 600, text }
  return { ...layer, ...withLayerColor(layer, (like && getLayerColor(like)) ?? '#ffffff') } as TextLayer
}

/** Whose words the preview plays. */
export function useMotionPreviewSource(previewLayers: readonly Layer[] | undefined) {
  const [chosen, setSource] = useState<Source | null>(null)
  const [sampleText, setSampleText] = useState('')
  const live = useEditorStore((state) => mainText(state.ctrlActiveRenderState.layers))
  const slide = mainText(previewLayers)
  const like = slide ?? live
  const sample = useMemo(() => sampleLayer(sampleText.trim() || usualSample, like), [sampleText, like])
  const layers = { slide, live, sample }
  const source = [chosen, 'slide', 'live', 'sample'].find((one) => one && layers[one as Source]) as Source
  const options: SelectOption<Source>[] = [
    ...(slide ? [['slide', `This slide · ${excerptOf(slide)}`] as const] : []),
    ['live', live ? `Live slide · ${excerptOf(live)}` : 'Live slide · nothing live'],
    ['sample', 'Sample text'],
  ]
  return {
    source,
    setSource,
    sampleText,
    setSampleText,
    options,
    refused: live ? [] : ['live' as const],
    layer: layers[source]!,
  }
}

export const MotionPreviewSourcePicker = (props: ReturnType<typeof useMotionPreviewSource>) => (
  <>
    <SelectField
      label="Preview source"
      value={props.source}
      options={props.options}
      refused={props.refused}
      onChange={props.setSource}
    />
    {props.source === 'sample' && (
      <CommitTextField
        label="Sample text"
        showsLabel={false}
        liveWrite
        placeholder="Type a line to preview"
        value={props.sampleText}
        onChange={props.setSampleText}
      />
    )}
  </>
)
