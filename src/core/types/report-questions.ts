/** A question that takes long to answer. Whoever asks for something else under the same name gives it up. */
export interface AskedByScreen {
  asker?: string;
}
