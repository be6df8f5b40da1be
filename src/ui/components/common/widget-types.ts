export interface SelectOption<Value extends string | number = string> {
  value: Value;
  label: string;
  /** A second, smaller line: a code, a detail. */
  sub?: string;
}

export interface MenuItem {
  key: string;
  label: string;
  icon?: string;
  /** Destructive, and set apart from what stands above it. */
  danger?: boolean;
  disabled?: boolean;
  /** Takes the label's place for a moment once the action has succeeded. */
  doneLabel?: string;
}
