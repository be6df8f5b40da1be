/**
 * A question that takes long to answer. If the same `asker` asks something else meanwhile, the first answer isn't
 * needed.
 */
export interface AskedByScreen {
  asker?: string;
}
