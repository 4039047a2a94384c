import type { Model } from "./models.ts";

/** Models that don't chat. */
const otherPurpose =
  /embed|dall-?e|image|whisper|tts|speech|audio|transcri|moderation|rerank|video|sora|stable-diffusion|flux/i;

/** For small requests beside the tasks. Of two equal ones the preferred model is taken. */
export function cheapestModel(models: readonly Model[], preferredId?: string | null): Model | undefined {
  const candidates = models.flatMap((model) => {
    const { id, inputPerMillion, outputPerMillion } = model;
    const hasPrice = inputPerMillion !== null && outputPerMillion !== null;
    // These requests have much input and little output.
    return hasPrice && !otherPurpose.test(id)
      ? [{ model, price: inputPerMillion * 3 + outputPerMillion }]
      : [];
  });
  const lowest = Math.min(...candidates.map(({ price }) => price));
  const cheapest = candidates.filter(({ price }) => price === lowest).map(({ model }) => model);
  return cheapest.find(({ id }) => id === preferredId) ?? cheapest[0];
}
