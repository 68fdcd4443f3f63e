import { useShallow } from 'zustand/react/shallow'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer, TextRecord } from '../../../layers/layer.ts'
import { bindingToken, boundVariableOf, textBindingOf, type TextBinding } from '../../../layers/textBinding.ts'
import { useProviders } from '../../../services/providers/useProviders.ts'
import { Hint } from '../../../ui/fields/fieldLayout.tsx'
import { SelectField, type SelectOption } from '../../../ui/fields/SelectField.tsx'
import { thenStep, type SectionProps } from '../section.ts'

const unbound = { sourceLayer: undefined, provider: undefined, template: undefined, textFilter: undefined }

/** Fields that are undefined go. */
export function withBinding({ text }: Layer, change: TextBinding): Partial<TextRecord> {
  const fields = Object.entries({ source: 'manual', ...(text!['dataBinding'] as TextBinding), ...change })
  return { dataBinding: Object.fromEntries(fields.filter(([, value]) => value !== undefined)) }
}

/** What a choice of the menu writes: "typed", "slide", or "provider:" and its id, with ":" and a variable's once picked. */
function chooseTextSource(choice: string): TextBinding {
  if (choice === 'typed') return { ...unbound, enabled: false, source: 'manual' }
  if (choice === 'slide')
    return { provider: undefined, template: undefined, textFilter: undefined, enabled: true, source: 'layer' }
  const [, providerId = '', ...rest] = choice.split(':')
  const variableId = rest.join(':')
  const picked = variableId && { provider: { providerId, variableId }, template: bindingToken(providerId, variableId) }
  return { ...unbound, enabled: true, source: 'manual', provider: { providerId }, ...picked }
}

function OtherText({ layer, onPick }: { layer: Layer; onPick: (change: TextBinding) => void }) {
  const others = useEditorStore(
    useShallow(({ layers }) =>
      layers.filter((one) => one.type === 'text' && one.id !== layer.id && textBindingOf(one)?.source !== 'layer'),
    ),
  )
  const layerId = textBindingOf(layer)?.sourceLayer?.layerId ?? ''
  if (layerId === layer.id) return <Hint>Linked to this text in another format.</Hint>
  if (!others.length) return <Hint>There is no other text on this slide.</Hint>
  const pick = (id: string) =>
    onPick({ sourceLayer: { slideId: useEditorStore.getState().activeSlideId!, layerId: id } })
  return (
    <SelectField
      label="Repeats"
      value={layerId}
      placeholder="Choose a text…"
      options={others.map(({ id, name }) => [id, name])}
      onChange={pick}
    />
  )
}

/** Typed words, those of another text, or a live value such as a timer. */
export function TextSource({ layer, onTextChange }: SectionProps) {
  const providers = [...useProviders().values()].filter(({ variables }) => variables.size > 0)
  const variable = boundVariableOf(layer)
  const current = variable
    ? `provider:${variable.providerId}`
    : textBindingOf(layer)?.source === 'layer'
      ? 'slide'
      : 'typed'
  const write = thenStep((change: TextBinding) => {
    useEditorStore.getState().endTextEdit()
    onTextChange(withBinding(layer, change))
  })
  const variablesOf = (choice: string) => [
    ...(providers.find(({ id }) => `provider:${id}` === choice)?.variables.values() ?? []),
  ]
  // The likeliest value shows at once; the list below has the others.
  const choose = (choice: string) => {
    const [first] = variablesOf(choice).toSorted((a, b) => (b.priority ?? 0) - (a.priority ?? 0))
    write(chooseTextSource(first ? `${choice}:${first.id}` : choice))
  }
  const options: SelectOption<string>[] = [
    ['typed', 'Typed words'],
    ['slide', 'Another text'],
    ...providers.map(({ id, label }) => [`provider:${id}`, label, 'Live'] as const),
  ]
  return (
    <>
      <SelectField
        label="Shows"
        value={current}
        options={options}
        placeholder={variable?.providerId ?? ''}
        onChange={choose}
      />
      {current === 'slide' && <OtherText layer={layer} onPick={write} />}
      {variable && (
        <SelectField
          label="Value"
          value={variable.variableId ?? ''}
          placeholder={variable.variableId ?? 'Choose a value…'}
          options={variablesOf(current).map(({ id, name }) => [id, name])}
          onChange={(id) => write(chooseTextSource(`${current}:${id}`))}
        />
      )}
    </>
  )
}
