// A Companion module for the tests: it sends a text over TCP and keeps the answer as a variable.
import { once } from 'node:events'
import { connect } from 'node:net'
import { InstanceBase, runEntrypoint } from '@companion-module/base'

class EchoDesk extends InstanceBase {
  getConfigFields() {
    return [
      { type: 'number', id: 'port', label: 'Port', default: 1, min: 1, max: 65_535, isVisible: () => true },
      { type: 'secret-text', id: 'password', label: 'Password', default: '' },
    ]
  }
  async init(config, _isFirst, secrets) {
    await this.configUpdated(config, secrets)
    // As a real connection does, it keeps the process alive.
    setInterval(() => {}, 60_000)
    this.setVariableDefinitions([
      { variableId: 'answer', name: 'Last answer' },
      { variableId: 'process', name: 'Process' },
    ])
    this.setVariableValues({ process: JSON.stringify({ id: process.pid, names: Object.keys(process.env) }) })
    this.setFeedbackDefinitions({
      answered: {
        type: 'boolean',
        name: 'Has answered',
        defaultStyle: {},
        options: [],
        callback: () => this.hasAnswered === true,
      },
    })
    const text = { type: 'textinput', id: 'text', label: 'Text', default: '' }
    this.setActionDefinitions({
      send: {
        name: 'Send a text',
        options: [text],
        callback: (action, context) => this.send(action.options.text, context),
      },
    })
    this.updateStatus('ok')
  }
  async configUpdated({ port }, { password = '' }) {
    Object.assign(this, { port, password })
  }
  async send(text, context) {
    const socket = connect(this.port, '127.0.0.1')
    socket.write(this.password + (await context.parseVariablesInString(text)))
    const [answer] = await once(socket, 'data')
    socket.destroy()
    this.hasAnswered = true
    this.setVariableValues({ answer: String(answer) })
    this.checkFeedbacks()
  }
  async destroy() {}
}
runEntrypoint(EchoDesk, [])
