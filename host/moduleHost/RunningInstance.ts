import { randomUUID } from 'node:crypto'
import type { SetFeedbackDefinitionsMessage } from '@companion-module/base/dist/host-api/api.js'
import type { ModuleDefinitions, ModuleField, ModuleInstance, ModuleSettings } from '../../bridge/moduleRecords.ts'
import { isRecord } from '../../src/model/equality.ts'
import type { InstalledModule } from './installedModules.ts'
import type { InstanceFiles, StoredInstance } from './instanceFiles.ts'
import { startModuleProcess, type ModuleListeners, type ModuleProcess } from './moduleProcess.ts'
import { sendOscMessage } from './oscMessage.ts'

export interface InstanceSurroundings {
  files: InstanceFiles
  findModule(moduleId: string): Promise<InstalledModule | undefined>
  /** Puts values in the place of "$(label:variable)". */
  fillVariables(text: string): string
  onUpdate(entry: ModuleInstance): void
}

const timing = { updateAfterMs: 50, destroyWithinMs: 1500, restartAfterMs: 5000, slowestRestart: 12 }
const statuses: Record<string, ModuleInstance['status']> = {
  ok: 'ok',
  unknown_warning: 'ok',
  connecting: 'connecting',
  disconnected: 'disconnected',
}
const noDefinitions: ModuleDefinitions = { configFields: [], actions: [], feedbacks: [], variables: [] }
const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

const toFields = (given: readonly object[]): ModuleField[] =>
  (given as ModuleField[]).map(({ type, id, label, default: usual, choices, tooltip, value, min, max }) => ({
    type,
    id,
    label,
    default: usual,
    choices,
    tooltip,
    value: value?.replace(/<[^>]*>/g, ' '),
    min,
    max,
  }))

/** One configured use of a module, and the process that runs it while it is on. */
export class RunningInstance {
  stored: StoredInstance
  variableValues: Record<string, unknown> = {}
  private readonly around: InstanceSurroundings
  private process: ModuleProcess | null = null
  private isInitialised = false
  /** Since this program started: one that never got so far would only fail again. */
  private hasWorked = false
  private restartTimer: NodeJS.Timeout | undefined
  /** Since somebody last changed its settings. */
  private restarts = 0
  private state: Pick<ModuleInstance, 'status' | 'statusMessage'> = { status: 'disconnected', statusMessage: null }
  private definitions = noDefinitions
  private toldDefinitions = noDefinitions
  private feedbackValues: Record<string, boolean> = {}
  private updateTimer: NodeJS.Timeout | undefined
  private turns: Promise<unknown> = Promise.resolve()
  private isClosed = false

  constructor(stored: StoredInstance, around: InstanceSurroundings) {
    this.stored = stored
    this.around = around
  }

  entry(): ModuleInstance {
    const { instanceId, moduleId, label, enabled, config } = this.stored
    const { definitions, variableValues, feedbackValues } = this
    return { instanceId, moduleId, label, enabled, config, ...this.state, definitions, variableValues, feedbackValues }
  }
  private changed(): void {
    if (this.updateTimer) return
    this.updateTimer = setTimeout(() => {
      const { definitions, ...values } = this.entry()
      this.updateTimer = undefined
      if (!this.isClosed)
        this.around.onUpdate(definitions === this.toldDefinitions ? values : { ...values, definitions })
      this.toldDefinitions = this.definitions
    }, timing.updateAfterMs).unref()
  }
  private setState(status: ModuleInstance['status'], statusMessage: string | null = null): void {
    this.state = { status, statusMessage }
    this.changed()
  }
  private define(definitions: Partial<ModuleDefinitions>): void {
    this.definitions = { ...this.definitions, ...definitions }
    this.changed()
  }
  private inTurn(work: () => Promise<void>): Promise<void> {
    const turn = this.turns.then(() => (this.isClosed ? undefined : work()))
    this.turns = turn.catch(() => {})
    return turn
  }

  /** Never fails: what goes wrong is its status. */
  start = (): Promise<void> => this.inTurn(() => this.launch())
  private async launch(): Promise<void> {
    if (!this.stored.enabled) return this.setState('disconnected')
    this.setState('connecting')
    try {
      const module = await this.around.findModule(this.stored.moduleId)
      if (!module) throw new Error('Its module is not installed on this computer.')
      const started = await startModuleProcess(module, this.stored.instanceId, this.listeners())
      this.process = started
      void started.ended.then((how) => {
        if (this.process !== started) return
        this.forgetProcess('error', how)
        this.restartLater()
      })
      if (this.isClosed) void started.kill()
      await started.registered
      this.define({ configFields: toFields((await started.ask('getConfigFields', {})).fields) })
      await this.initialise(started)
    } catch (error) {
      await this.end()
      this.setState('error', messageOf(error))
      this.restartLater()
    }
  }
  /** Some modules fall over when their device is unplugged: nobody looks into the settings during a service. */
  private restartLater(): void {
    if (!this.hasWorked) return
    clearTimeout(this.restartTimer)
    const restart = () => this.inTurn(async () => (this.process ? undefined : this.launch()))
    // One that never lasts must not keep the computer busy.
    this.restarts = Math.min(this.restarts + 1, timing.slowestRestart)
    this.restartTimer = setTimeout(() => void restart(), this.restarts * timing.restartAfterMs).unref()
  }
  private async initialise(started: ModuleProcess): Promise<void> {
    const { instanceId, label, config, lastUpgradeIndex } = this.stored
    const secrets = this.around.files.readSecrets(instanceId)
    const isFirstInit = lastUpgradeIndex === undefined && !Object.keys(config).length
    const asked = {
      label,
      config,
      secrets,
      isFirstInit,
      lastUpgradeIndex: lastUpgradeIndex ?? -1,
      feedbacks: {},
      actions: {},
    }
    const { updatedConfig, updatedSecrets, newUpgradeIndex } = await started.ask('init', asked)
    this.isInitialised = this.hasWorked = true
    await this.keep({ config: updatedConfig, secrets: updatedSecrets }, { lastUpgradeIndex: newUpgradeIndex })
  }

  private async keep(
    given: { config?: unknown; secrets?: unknown },
    fields: Partial<StoredInstance> = {},
  ): Promise<void> {
    if (this.isClosed) return
    const { files } = this.around
    const { config, secrets } = given
    const before = this.stored
    this.stored = { ...before, ...fields, ...(isRecord(config) && { config }) }
    this.changed()
    if (isRecord(secrets) && JSON.stringify(secrets) !== JSON.stringify(files.readSecrets(before.instanceId)))
      files.writeSecrets(before.instanceId, secrets)
    if (JSON.stringify(before) !== JSON.stringify(this.stored)) await files.write(this.stored)
  }

  private listeners(): ModuleListeners {
    const setValues = (values: { id: string; value: unknown }[] = []) => {
      this.variableValues = {
        ...this.variableValues,
        ...Object.fromEntries(values.map(({ id, value }) => [id, value])),
      }
      this.changed()
    }
    return {
      'log-message': ({ level, message }) => {
        if (level === 'error' || level === 'warn') console.warn(`[ModuleHost] ${this.stored.label}: ${message}`)
      },
      'set-status': ({ status, message }) =>
        this.setState(statuses[status] ?? 'error', message ?? (statuses[status] ? null : status.replace('_', ' '))),
      setActionDefinitions: ({ actions }) =>
        this.define({
          actions: actions.map(({ id, name, description, options }) => ({
            id,
            name,
            description,
            options: toFields(options),
          })),
        }),
      setFeedbackDefinitions: (message) => this.followFeedbacks(message),
      setVariableDefinitions: ({ variables, newValues }) => {
        this.define({ variables: variables.map(({ id, name }) => ({ id, name })) })
        setValues(newValues)
      },
      setVariableValues: ({ newValues }) => setValues(newValues),
      updateFeedbackValues: ({ values }) => {
        this.feedbackValues = {
          ...this.feedbackValues,
          ...Object.fromEntries(values.map(({ id, value }) => [id, value === true])),
        }
        this.changed()
      },
      saveConfig: (given) => this.keep(given),
      parseVariablesInString: ({ text }) => ({ text: this.around.fillVariables(text), variableIds: [] }),
      'send-osc': sendOscMessage,
      upgradedItems: () => {},
    }
  }
  /** Each yes-or-no feedback is asked with the options that it starts with. */
  private async followFeedbacks(message: SetFeedbackDefinitionsMessage): Promise<void> {
    const offered = message.feedbacks.filter(({ type }) => type === 'boolean')
    const asked = offered.map(({ id, options: fields }) => {
      const options = Object.fromEntries(toFields(fields).map((field) => [field.id, field.default]))
      return [
        id,
        { id, controlId: id, feedbackId: id, options, upgradeIndex: null, disabled: false, isInverted: false },
      ]
    })
    const gone = this.definitions.feedbacks.map(({ id }) => [id, null])
    this.define({ feedbacks: offered.map(({ id, name }) => ({ id, name })) })
    await this.process?.ask('updateFeedbacks', { feedbacks: Object.fromEntries([...gone, ...asked]) })
  }

  /** Answers when the settings are saved; the module may take longer to follow them. */
  async update({ label, enabled, config, secrets }: Partial<ModuleSettings>): Promise<void> {
    const { instanceId } = this.stored
    const fields = {
      ...(typeof label === 'string' && label && { label }),
      ...(typeof enabled === 'boolean' && { enabled }),
    }
    await this.keep({ config, secrets: { ...this.around.files.readSecrets(instanceId), ...secrets } }, fields)
    this.restarts = 0
    // One that hangs in its start would hold up its own end.
    if (!this.isInitialised) void this.process?.kill()
    void this.inTurn(async () => {
      if (!(await this.tellSettings())) await this.end().then(() => this.launch())
    })
  }
  private async tellSettings(): Promise<boolean> {
    const { instanceId, label, config, enabled } = this.stored
    if (!enabled || !this.process || !this.isInitialised) return false
    const told = this.process.ask('updateConfigAndLabel', {
      label,
      config,
      secrets: this.around.files.readSecrets(instanceId),
    })
    return told.then(
      () => true,
      () => false,
    )
  }

  async executeAction(actionId: string, given: Record<string, unknown>): Promise<void> {
    if (!this.process || !this.isInitialised)
      throw new Error(this.stored.enabled ? (this.state.statusMessage ?? 'It is still starting.') : 'It is turned off.')
    const filled = Object.entries(given).map(([id, value]) => [
      id,
      typeof value === 'string' ? this.around.fillVariables(value) : value,
    ])
    const action = {
      id: randomUUID(),
      controlId: 'hesk',
      actionId,
      options: Object.fromEntries(filled),
      upgradeIndex: null,
      disabled: false,
    }
    const answer = await this.process.ask('executeAction', { action, surfaceId: undefined })
    // A failure comes as an answer like any other.
    if (answer?.success === false) throw new Error(answer.errorMessage || 'The module could not do it.')
  }

  private forgetProcess(status: ModuleInstance['status'], message: string | null = null): void {
    this.process = null
    this.isInitialised = false
    this.variableValues = {}
    this.feedbackValues = {}
    this.setState(status, message)
  }
  /** A module's process stays alive after it has tidied up. */
  private async end(): Promise<void> {
    const { process: running, isInitialised } = this
    this.process = null
    if (isInitialised) await running?.ask('destroy', {}, undefined, timing.destroyWithinMs).catch(() => {})
    await running?.kill()
    this.forgetProcess('disconnected')
  }
  /** For good. */
  close(): Promise<void> {
    this.isClosed = true
    return this.end()
  }
}
