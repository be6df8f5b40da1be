/**
 * Finds the records that may have a text in a list inside them, which no index covers: the barcode of a presentation,
 * for example. It reads all records when it is first asked, and is told of every save. Texts are never taken out, so
 * nothing is missed after a rollback. But a record may have lost the text since: the caller must check it.
 */
export class WhereToLook {
  private places: Map<string, Set<string>> | null = null;

  constructor(private readonly readAll: () => Iterable<{ text: string; recordId: string }>) {}

  recordsWith(text: string): string[] {
    return [...(this.all().get(text) ?? [])];
  }

  texts(): Iterable<string> {
    return this.all().keys();
  }

  note(texts: Iterable<string>, recordId: string) {
    if (this.places) for (const text of texts) put(this.places, text, recordId);
  }

  private all() {
    if (!this.places) {
      const places = new Map<string, Set<string>>();
      for (const { text, recordId } of this.readAll()) put(places, text, recordId);
      this.places = places;
    }
    return this.places;
  }
}

function put(places: Map<string, Set<string>>, text: string, recordId: string) {
  const found = places.get(text);
  if (found) found.add(recordId);
  else places.set(text, new Set([recordId]));
}
