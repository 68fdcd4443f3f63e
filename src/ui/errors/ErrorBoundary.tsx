import { Component, type ErrorInfo, type ReactNode } from 'react'
import { errorLogger } from '../../services/app/errorLogger.ts'
import { ErrorBox } from './ErrorBox.tsx'

interface Props {
  componentName?: string
  fallback?: ReactNode
  onError?: (error: Error, info: ErrorInfo) => void
  children?: ReactNode
}
interface State {
  error: Error | null
  errorInfo: ErrorInfo | null
}

/** Keeps an error of its children to itself: the rest of the editor goes on. */
export class ErrorBoundary extends Component<Props, State> {
  override state: State = { error: null, errorInfo: null }

  static getDerivedStateFromError(error: unknown): Partial<State> {
    return { error: error instanceof Error ? error : new Error(String(error)) }
  }

  override componentDidCatch(thrown: Error, errorInfo: ErrorInfo): void {
    const error = this.state.error ?? thrown
    const componentName = this.props.componentName ?? 'Unknown Component'
    const componentStack = errorInfo.componentStack ?? undefined
    errorLogger.log(error, componentStack || undefined, `Component error in ${componentName}`, {
      componentName,
      errorBoundary: true,
    })
    console.error(`[ErrorBoundary - ${componentName}] Caught error:`, error)
    console.error('Component stack:', componentStack)
    this.setState({ errorInfo })
    this.props.onError?.(error, errorInfo)
  }

  override render(): ReactNode {
    const { error, errorInfo } = this.state
    if (!error) return this.props.children
    if (this.props.fallback !== undefined) return this.props.fallback
    const reset = () => this.setState({ error: null, errorInfo: null })
    return (
      <ErrorBox
        error={error}
        componentStack={errorInfo?.componentStack ?? undefined}
        componentName={this.props.componentName}
        onRetry={reset}
      />
    )
  }
}
