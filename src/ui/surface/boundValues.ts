import {
  boundValue,
  evaluateFeedbackCondition,
  useProviderBinding,
  useProviderRegistry,
  type ConditionLookup,
  type FeedbackCondition,
  type ItemBinding,
  type ValueSource,
} from '../../services/providers/index.ts'

export interface FeedbackOverrideRule {
  /** Lower ones are asked first. */
  priority: number
  /** "all"; with anything else one condition is enough. */
  logic: string
  conditions: FeedbackCondition[]
  override: Record<string, unknown>
}

export const staticSourceValue = (source: ValueSource | undefined): unknown =>
  source?.type === 'static' ? source.value : undefined

/** Nothing while its provider doesn't offer the action. */
export function useBindingAction(source: ValueSource | undefined): (() => Promise<unknown>) | undefined {
  const { action, execute } = useProviderBinding(source?.type === 'binding' ? source.binding : null)
  return action && execute
}

/** A feedback that has no value yet hides nothing. */
export function useWidgetVisibility({ visible }: { visible?: boolean | ItemBinding | null }): boolean {
  const { feedback } = useProviderBinding(typeof visible === 'object' ? visible : null)
  return typeof visible === 'boolean' ? visible : !feedback || Boolean(feedback.value)
}

function conditionGroupPasses({ logic, conditions }: FeedbackOverrideRule, lookup: ConditionLookup): boolean {
  const passes = (condition: FeedbackCondition) => evaluateFeedbackCondition(condition, lookup)
  return conditions.length > 0 && (logic === 'all' ? conditions.every(passes) : conditions.some(passes))
}
const noOverride = {}
export const resolveFeedbackOverride = (
  rules: readonly FeedbackOverrideRule[],
  lookup: ConditionLookup,
): Record<string, unknown> =>
  rules.toSorted((a, b) => a.priority - b.priority).find((rule) => conditionGroupPasses(rule, lookup))?.override ??
  noOverride

export const useFeedbackOverride = (rules: readonly FeedbackOverrideRule[] = []): Record<string, unknown> =>
  useProviderRegistry((providers) =>
    resolveFeedbackOverride(rules, (providerId, feedbackId, variableId) =>
      boundValue(providers, { providerId, feedbackId, variableId }),
    ),
  )
