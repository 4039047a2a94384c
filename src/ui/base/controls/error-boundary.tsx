import { Component, type ReactNode } from "react";
import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { Button } from "./button.tsx";
import styles from "./error-boundary.module.css";
import { Notice } from "./notice.tsx";

export interface ErrorBoundaryProps {
  /** Rendering is tried again when this changes, such as with the next task or a newer item. */
  readonly resetKey?: unknown;
  readonly children: ReactNode;
}

interface ErrorBoundaryState {
  readonly failure?: string | undefined;
}

/** Replaces its content with a message if rendering it throws; the rest of the window keeps working. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state: ErrorBoundaryState = {};

  static getDerivedStateFromError(error: unknown): ErrorBoundaryState {
    return { failure: errorMessage(error) };
  }

  override componentDidCatch(error: unknown): void {
    // The main process logs uncaught errors of pages.
    reportError(error);
  }

  override componentDidUpdate(previous: ErrorBoundaryProps, previousState: ErrorBoundaryState): void {
    if (previousState.failure !== undefined && previous.resetKey !== this.props.resetKey) this.retry();
  }

  private readonly retry = () => this.setState({ failure: undefined });

  override render(): ReactNode {
    const { failure } = this.state;
    if (failure === undefined) return this.props.children;
    return (
      <div className={styles.failure}>
        <Notice tone="error">
          {translate("wb.problems.drawFailed", { error: failure })}{" "}
          <Button look="link" onClick={this.retry}>
            {translate("wb.app.retry")}
          </Button>
        </Notice>
      </div>
    );
  }
}
