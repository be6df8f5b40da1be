/** What came of an action, told under the cash tab's content until the next one. */
export interface Notice {
  kind: 'ok' | 'error';
  text: string;
}
