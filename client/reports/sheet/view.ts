// A screen of the report's sheet, and what the screens may ask of the sheet.
import type { DayReading, ModelReading } from '../host.ts';
import type {
  FieldReport,
  Payload,
  ReportedPoint,
  SnowDetail,
  TerrainReading,
} from '../record/field-report.ts';

export interface Screen {
  readonly title: string;
  /** What stands beside the title. */
  readonly aside?: string;
  /** Of a form that is asked in two. */
  readonly half?: number;
  readonly back?: { readonly label?: string; go(): void };
  readonly page: readonly Node[];
  /** The buttons below the page, always in view. */
  readonly foot?: readonly Node[];
  readonly error?: string;
}

export interface View {
  build(): Screen;
  /** It is on show, and no longer. */
  enter?(): void;
  leave?(): void;
  /** The map has drawn a frame. */
  onFrame?(): void;
  /** The ground under the cross has been read anew. Answers whether the screen tells of it. */
  groundRead?(): boolean;
}

/** What the map tells of the square under the cross. */
export interface Ground {
  readonly model: ModelReading;
  readonly dem: TerrainReading | null;
  readonly day: DayReading;
}

/** Answers null, with its error line set, while something is missing. */
export interface Form {
  error: string;
  answer(): Payload | null;
}

export interface Receipt {
  readonly report: FieldReport;
  /** A server has it. */
  readonly isSent: boolean;
  /** The device keeps it when the page closes. */
  readonly isKept: boolean;
}

export interface Desk {
  readonly ground: Ground;
  readonly isSendingOn: boolean;
  /** Who keeps the reports: a forgetful browser does for seven days without a visit. */
  readonly keeper: 'app' | 'browser' | 'forgetful browser';
  /** Marked as a trial, for the whole visit. */
  isTest: boolean;
  observerName: string;
  point(): ReportedPoint;
  /** Of the last report of this visit. */
  receipt(): Receipt | null;

  show(view: View): void;
  repaint(): void;
  setBig(isTall: boolean): void;
  close(): void;
  showToday(): void;
  toast(text: string): void;
  /** Files the form's answer for the square under the cross, and shows the receipt. */
  file(form: Form): Promise<void>;
  /**
   * Keeps the report of the receipt from going until the answer is called: a server takes it once, with all that is
   * to be in it. Null when it has gone, or the receipt is no longer on show.
   */
  holdBack(): Promise<(() => void) | null>;
  /** Rejects when it cannot be stored. False when the sheet has closed meanwhile. */
  amend(detail: SnowDetail): Promise<boolean>;
  /** Steps at a press, and runs while it is held. */
  hold(button: HTMLElement, step: () => void): void;
}
