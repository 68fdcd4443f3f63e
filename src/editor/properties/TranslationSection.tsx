import Translate from '@mui/icons-material/Translate'
import Box from '@mui/material/Box'
import Chip from '@mui/material/Chip'
import CircularProgress from '@mui/material/CircularProgress'
import IconButton from '@mui/material/IconButton'
import TextField from '@mui/material/TextField'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { isLiveBound } from '../../content/pour/pourItem.ts'
import { withCurrentSongLines } from '../../content/songs/songSlides.ts'
import { activePlace } from '../../hooks/editorStore/canvasSize.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { refitText } from '../../renderer/text/fitText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { supportedLanguages } from '../../services/translation/languages.ts'
import { resolveLocalizedText } from '../../text/resolveText.ts'
import { setTextValueLanguage } from '../../text/textLanguages.ts'
import { WordsField } from '../contentGrid/WordsField.tsx'
import { SectionFrame } from './SectionFrame.tsx'

interface CardProps {
  slideId: string
  layer: Layer
  original: Layer
  from: string
  to: string
}
const { getState } = useEditorStore
const languageOf = (code: string) =>
  supportedLanguages.find((one) => one.code === code) ?? { name: code.toUpperCase(), flag: '' }
const wordsIn = (layer: Layer, language: string, primaryLanguage: string) =>
  resolveLocalizedText(layer.text!.content, { activeLanguage: language, primaryLanguage })

/** Only while the canvas still shows the slide and language that the words are for. */
function writeTranslation({ slideId, layer: { id }, from, to }: CardProps, words: string): void {
  const { layers, activeSlideId, activeLanguageCode } = getState()
  const layer = layers.find((one) => one.id === id)
  if (!layer?.text || activeSlideId !== slideId || activeLanguageCode !== to) return
  const old = layer.text.content
  const content = typeof old === 'string' ? words : setTextValueLanguage(old, to, words, { primaryLanguage: from })!
  const { width, height, text } = refitText(
    withCurrentSongLines({ ...layer, text: { ...layer.text, content, structuredText: undefined } }),
    { activeLanguage: to, primaryLanguage: from },
  )
  getState().updateLayer(id, { width, height, text })
  getState().pushHistory()
}

function TranslationLayerCard(props: CardProps) {
  const { layer, original, from, to } = props
  const [isOpen, setOpen] = useState(true)
  const [isTranslating, setTranslating] = useState(false)
  const [source, words] = [wordsIn(original, from, from), wordsIn(layer, to, from)]
  const isTranslated = words.trim() !== '' && words !== source
  const { name, flag } = languageOf(to)
  const translate = async () => {
    setTranslating(true)
    try {
      const { translateVariantLayers } = await import('../../services/translation/translateVariantLayers.ts')
      const [translated] = await translateVariantLayers([original], from, to, { mode: 'reviewed' })
      writeTranslation(props, wordsIn(translated!, to, from))
    } catch (error) {
      toastService.error((error as Error).message)
    }
    setTranslating(false)
  }
  const hint = layer.excludeFromTranslation
    ? "Protected from translation (Don't translate is on)"
    : 'Auto-translate this layer'
  const title = layer.name || `${source.slice(0, 30)}${source.length > 30 ? '...' : ''}`
  return (
    <SectionFrame
      sectionKey={`translation-${layer.id}`}
      title={title}
      isOpen={isOpen}
      onToggle={() => setOpen(!isOpen)}
    >
      <TextField
        multiline
        minRows={2}
        maxRows={4}
        size="small"
        label={`Original (${languageOf(from).name})`}
        value={source}
        slotProps={{ input: { readOnly: true } }}
      />
      <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between' }}>
        <Chip
          size="small"
          variant="outlined"
          color={isTranslated ? 'success' : 'warning'}
          label={isTranslated ? 'Translated' : 'Missing'}
        />
        <Tooltip title={hint} describeChild>
          <span>
            <IconButton
              size="small"
              aria-label={hint}
              disabled={isTranslating || layer.excludeFromTranslation}
              onClick={() => void translate()}
            >
              {isTranslating ? <CircularProgress size={18} /> : <Translate sx={{ fontSize: 18 }} />}
            </IconButton>
          </span>
        </Tooltip>
      </Box>
      <WordsField
        minRows={2}
        label={`${flag} ${name}`.trim()}
        placeholder="Enter translation..."
        value={isTranslated ? words : ''}
        onCommit={(text) => writeTranslation(props, text || source)}
      />
    </SectionFrame>
  )
}

/** While the canvas shows a slide in another language than its own: each text beside its original. */
export function TranslationSection() {
  const slide = useEditorStore((state) => state.slides.find(({ id }) => id === state.activeSlideId))
  const to = useEditorStore((state) => state.activeLanguageCode)
  const layers = useEditorStore((state) => state.layers)
  if (!slide || slide.primaryLanguage === to) return null
  const keyIn = (languageCode: string) => findVariantKey(slide, placeKey({ ...activePlace(getState()), languageCode }))
  const originals = (keyIn(to) && slide.variants[keyIn(slide.primaryLanguage) ?? '']?.layers) || []
  const cards = layers.flatMap((layer) => {
    const original =
      layer.text && !isLiveBound(layer) && originals.find(({ id, text }) => id === layer.id && text?.content)
    return original ? (
      <TranslationLayerCard
        key={`${slide.id} ${to} ${layer.id}`}
        {...{ slideId: slide.id, layer, original, to }}
        from={slide.primaryLanguage}
      />
    ) : (
      []
    )
  })
  if (!cards.length) return null
  return (
    <section aria-label="Translation">
      <Typography component="h2" sx={{ px: 1.5, pt: 1.25, fontSize: 13, fontWeight: 600 }}>
        Translation
      </Typography>
      {cards}
    </section>
  )
}
