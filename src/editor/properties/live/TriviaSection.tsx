import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import { useEffect, useRef, useState } from 'react'
import {
  applyOptionButtonStyle,
  readOptionButtonStyle,
  type OptionButtonStyle,
} from '../../../content/components/buttonStyle.ts'
import { isVoteButton } from '../../../content/components/question.ts'
import { pollOptionKeys, type QuestionLayoutId } from '../../../content/components/questionSlots.ts'
import { withWords } from '../../../content/components/templateQuestion.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { resolveTextContent } from '../../../text/resolveText.ts'
import { ColorRow } from '../../../ui/colors/ColorRow.tsx'
import { CommitTextField } from '../../../ui/fields/CommitTextField.tsx'
import { Caption, Hint, Pair } from '../../../ui/fields/fieldLayout.tsx'
import { NumberField } from '../../../ui/fields/NumberField.tsx'
import { optionsOf, SelectField } from '../../../ui/fields/SelectField.tsx'
import { InspectorCheckbox } from '../../../ui/fields/InspectorCheckbox.tsx'
import { thenStep, type SectionProps } from '../section.ts'

interface Trivia {
  correctOptionId?: string
  correctOptionIds?: string[]
  durationMs?: number | undefined
  mode?: string
}
const layouts = optionsOf<QuestionLayoutId>({
  full: 'Full screen',
  phone: 'Phone',
  stage: 'Stage',
  'lower-third': 'Lower third',
  'side-third': 'Side third',
})

const { changeQuestion } = useEditorStore.getState()
const isPrompt = ({ componentChildRole }: Layer) => componentChildRole === 'question'
const letterOf = (layer: Layer) =>
  isVoteButton(layer)
    ? layer.action!.options?.['choice']
    : pollOptionKeys[Number(/^option(\d)$/.exec(layer.role ?? '')?.[1]) - 1]
const wordsOf = (layer: Layer | undefined) => resolveTextContent(layer?.text?.content, {})
const reword = (isIt: (layer: Layer) => boolean) => (words: string) =>
  changeQuestion(
    (group, children) => [
      group,
      ...children.map((child) => (child.text && isIt(child) ? withWords(child, words) : child)),
    ],
    { isWording: true },
  )
const restyle = (changes: Partial<OptionButtonStyle>) =>
  changeQuestion((group, children) => [group, ...applyOptionButtonStyle(children, changes)])
const writeTrivia = (changes: Trivia) =>
  changeQuestion((group, children) => [
    { ...group, group: { ...group.group, trivia: { ...(group.group?.trivia as Trivia), ...changes } } },
    ...children,
  ])

/** What is typed or dragged is written once, at the end: it goes into every format, as one step. */
function useDraft<Value>(stored: Value, write: (value: Value) => void) {
  const [draft, setDraft] = useState<Value | null>(null)
  const newest = useRef<Value | null>(null)
  const onChange = (value: Value | null) => setDraft((newest.current = value))
  const onCommit = () => {
    if (newest.current !== null) write(newest.current)
    onChange(null)
  }
  return { value: draft ?? stored, onChange, onCommit }
}

function ButtonColor({ label, color, onPick }: { label: string; color: string; onPick: (color: string) => void }) {
  const { value, onChange, onCommit } = useDraft(color, onPick)
  return <ColorRow label={label} color={value} hasEyedropper onChange={onChange} onChangeComplete={onCommit} />
}

function AnswerButtons({ style }: { style: OptionButtonStyle }) {
  const corner = useDraft(style.cornerRadius, (cornerRadius) => restyle({ cornerRadius }))
  const border = useDraft(style.strokeWidth, (strokeWidth) => restyle({ strokeWidth }))
  // A colour that was picked would not be seen while the theme's holds.
  return (
    <>
      <Caption>Answer buttons</Caption>
      <Hint>Styles all four, on every surface.</Hint>
      <ButtonColor label="Button" color={style.fill} onPick={(fill) => restyle({ fill, followTheme: false })} />
      <ButtonColor
        label="Label"
        color={style.labelColor}
        onPick={(labelColor) => restyle({ labelColor, followTheme: false })}
      />
      <Pair>
        <NumberField label="Corner" min={0} {...corner} />
        <NumberField label="Border" min={0} {...border} />
      </Pair>
      <InspectorCheckbox
        label="Follow theme colors"
        checked={style.followTheme}
        onChange={(followTheme) => restyle({ followTheme })}
      />
    </>
  )
}

function Answer({ id, layer, correctIds }: { id: string; layer: Layer; correctIds: string[] | null }) {
  const words = useDraft(
    wordsOf(layer),
    reword((child) => letterOf(child) === id),
  )
  const name = `Answer ${id.toUpperCase()}`
  const tick = (isOn: boolean) => {
    const correctOptionIds = pollOptionKeys.filter((key) => (key === id ? isOn : correctIds!.includes(key)))
    writeTrivia({ correctOptionIds, correctOptionId: correctOptionIds[0] ?? '' })
  }
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', gap: 0.5, fontSize: 12, '& > label': { flex: 1 } }}>
      {correctIds && (
        <Checkbox
          size="small"
          checked={correctIds.includes(id)}
          onChange={(_event, isOn) => tick(isOn)}
          slotProps={{ input: { 'aria-label': `${id.toUpperCase()} scores` } }}
          sx={{ p: 0.25 }}
        />
      )}
      <Box sx={{ width: 12 }}>{id.toUpperCase()}</Box>
      <CommitTextField label={name} showsLabel={false} placeholder={name} {...words} />
    </Box>
  )
}

/** The canvas shows the looks that the answers take when they are revealed; the slide stays as it is. */
function SimulateReveal({ answers, correctIds }: { answers: Layer[]; correctIds: string[] }) {
  const isOn = useEditorStore((state) => state.previewLayerStates !== null)
  const show = (shown: Layer[]) =>
    useEditorStore.getState().setPreviewLayerStates(
      shown.map((answer) => ({
        layerId: answer.id,
        state: correctIds.includes(String(letterOf(answer))) ? 'correct' : 'incorrect',
      })),
    )
  const ticked = correctIds.join()
  useEffect(() => () => useEditorStore.getState().setPreviewLayerStates(null), [ticked])
  return <InspectorCheckbox label="Simulate reveal" checked={isOn} onChange={(wanted) => show(wanted ? answers : [])} />
}

/** A question is one thing in all formats of its slide; only its layout is each format's own. */
export default function TriviaSection({ layer, onChange }: SectionProps) {
  const componentChildren = useEditorStore((state) => state.layers).filter(({ parentId }) => parentId === layer.id)
  const trivia = (layer.group?.trivia ?? { correctOptionId: 'a' }) as Trivia
  const correctIds = trivia.correctOptionIds ?? (trivia.correctOptionId ? [trivia.correctOptionId] : [])
  const prompt = useDraft(wordsOf(componentChildren.find(isPrompt)), reword(isPrompt))
  const seconds = useDraft(Math.round((trivia.durationMs ?? 0) / 1000), (value) =>
    writeTrivia({ durationMs: value * 1000 || undefined }),
  )
  // A theme's question keeps the layout and the look of its template.
  const layout = layer.group?.componentLayout
  const isVoted = trivia.mode !== 'static'
  return (
    <>
      {layout && (
        <SelectField
          label="Layout"
          value={layout}
          options={layouts}
          onChange={thenStep((componentLayout) => onChange({ group: { ...layer.group, componentLayout } }))}
        />
      )}
      <CommitTextField label="Question" multiline rows={2} placeholder="Your question here?" {...prompt} />
      <Caption>Answers</Caption>
      {isVoted && <Hint>Tick every answer that scores.</Hint>}
      {pollOptionKeys.map((id) => {
        const answer = componentChildren.find((child) => child.visible !== false && letterOf(child) === id)
        return answer && <Answer key={id} id={id} layer={answer} correctIds={isVoted ? correctIds : null} />
      })}
      {isVoted && <NumberField label="Timer (seconds)" min={0} decimals={0} {...seconds} />}
      {isVoted && <Hint>Leave 0 to use the slide's Hold-for time, else the presentation default</Hint>}
      {correctIds.length > 0 && (
        <SimulateReveal answers={componentChildren.filter(isVoteButton)} correctIds={correctIds} />
      )}
      {layout && <AnswerButtons style={readOptionButtonStyle(componentChildren)} />}
    </>
  )
}
