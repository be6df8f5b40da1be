/**
 * In which records a text may be found that lies in a list inside them, where no index reaches: a barcode of a
 * presentation. Made on first use and told of every save. Entries are never taken out, so neither a rollback nor a wipe
 * can make it wrong; whoever asks looks into the record itself.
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
