import FormatAlignCenter from '@mui/icons-material/FormatAlignCenter'
import FormatAlignLeft from '@mui/icons-material/FormatAlignLeft'
import FormatAlignRight from '@mui/icons-material/FormatAlignRight'
import FormatBold from '@mui/icons-material/FormatBold'
import FormatItalic from '@mui/icons-material/FormatItalic'
import FormatUnderlined from '@mui/icons-material/FormatUnderlined'
import Box from '@mui/material/Box'
import type { SwatchRef } from '../../fills/swatchRef.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer, TextRecord } from '../../layers/layer.ts'
import { FontPicker } from '../../services/fonts/FontPicker.tsx'
import { textDecorationOf } from '../../renderer/text/textLayout.ts'
import { ColorSwatch } from '../../ui/colors/ColorSwatch.tsx'
import { IconToggle } from '../../ui/fields/IconToggle.tsx'
import { SizeComboInput, usualFontSizes } from '../../ui/fields/toolbarNumbers.tsx'
import { applyTextStyle } from './applyTextStyle.ts'
import { getLayerColor, getLayerColorRef, withLayerColor } from './layerPaint.ts'

const alignments = [
  ['left', 'Align left', FormatAlignLeft],
  ['center', 'Center', FormatAlignCenter],
  ['right', 'Align right', FormatAlignRight],
] as const

const { getState } = useEditorStore

const isBold = (weight: number | string | undefined) => weight === 'bold' || Number(weight) >= 600

/** The look of the selected letters where there are some, else that of the whole text. */
function useLook(layer: Layer) {
  const text = layer.text!
  const formatting = useEditorStore((state) => {
    const { isTextEditing, textSelection: selection } = state
    const isOwn = isTextEditing && selection?.layerId === layer.id && selection.startIndex !== selection.endIndex
    return isOwn ? selection.formatting : null
  })
  const decoration = textDecorationOf(text.textDecoration)
  return {
    family: formatting?.fontFamily || text.fontFamily,
    size: formatting?.fontSize ?? text.fontSize,
    isBold: isBold(formatting?.fontWeight ?? text.fontWeight),
    isItalic: (formatting?.fontStyle ?? text.fontStyle) === 'italic',
    isUnderlined: formatting?.underline ?? decoration.underline ?? false,
    decoration,
    color: formatting?.fill ?? getLayerColor(layer),
    colorRef: formatting?.fill ? undefined : getLayerColorRef(layer),
  }
}

/** Font, size, colour and place of the words. Several texts take the same look at once. */
export function TextLook({ layers }: { layers: readonly Layer[] }) {
  const layer = layers[0]!
  const look = useLook(layer)
  const pushHistory = () => getState().pushHistory()
  const write = (patch: Partial<TextRecord>) => layers.forEach(({ id }) => applyTextStyle(id, patch))
  const choose = (patch: Partial<TextRecord>) => {
    write(patch)
    pushHistory()
  }
  const paint = (color: string, colorRef?: SwatchRef) => {
    const held = getState().layers
    for (const one of held.filter(({ id }) => layers.some((chosen) => chosen.id === id)))
      applyTextStyle(one.id, { fills: withLayerColor(one, color, colorRef).text!.fills! })
  }
  return (
    // Choosing a font must not end the typing whose letters it is for.
    <Box data-toolbar="floating" sx={{ display: 'grid', gap: 1 }}>
      <FontPicker
        value={look.family}
        onChange={(fontFamily) => choose({ fontFamily })}
        onPreview={(fontFamily) =>
          getState().setPreviewTextStyle(fontFamily === null ? null : { layerId: layer.id, style: { fontFamily } })
        }
      />
      <Box sx={{ display: 'grid', gridTemplateColumns: '1fr auto', gap: 1, alignItems: 'center' }}>
        <SizeComboInput
          label="Font size"
          shortLabel="Size"
          value={look.size}
          options={usualFontSizes}
          max={2000}
          onChange={(fontSize) => write({ fontSize })}
          onCommit={pushHistory}
        />
        <ColorSwatch
          label="Text color"
          sizePx={28}
          color={look.color ?? 'transparent'}
          colorRef={look.colorRef}
          onChange={paint}
          onChangeComplete={pushHistory}
        />
      </Box>
      {/* The keys stay with the words. */}
      <Box onMouseDown={(event) => event.preventDefault()} sx={{ display: 'flex', justifyContent: 'space-between' }}>
        <Box role="group" aria-label="Style">
          <IconToggle name="Bold" isOn={look.isBold} onClick={() => choose({ fontWeight: look.isBold ? 400 : 700 })}>
            <FormatBold />
          </IconToggle>
          <IconToggle
            name="Italic"
            isOn={look.isItalic}
            onClick={() => choose({ fontStyle: look.isItalic ? 'normal' : 'italic' })}
          >
            <FormatItalic />
          </IconToggle>
          <IconToggle
            name="Underline"
            isOn={look.isUnderlined}
            onClick={() => choose({ textDecoration: { ...look.decoration, underline: !look.isUnderlined } })}
          >
            <FormatUnderlined />
          </IconToggle>
        </Box>
        <Box role="group" aria-label="Alignment">
          {alignments.map(([align, name, Icon]) => (
            <IconToggle
              key={align}
              name={name}
              isOn={(layer.text!.align ?? 'left') === align}
              onClick={() => choose({ align })}
            >
              <Icon />
            </IconToggle>
          ))}
        </Box>
      </Box>
    </Box>
  )
}
