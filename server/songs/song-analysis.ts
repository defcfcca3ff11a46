import { readJsonBody, sendJson, textField } from '../answers';
import type { Call } from '../api-server';
import { cleanTrackId } from '../core';
import { saveTrackMetadata, trackMetadataIndex } from '../state-files';

/** Keeps what the page has measured of a song's sound; the server never looks inside. */
export async function handleTrackAnalysis({ request, response, query }: Call): Promise<void> {
  if (request.method !== 'POST') {
    const analysis = trackMetadataIndex.get(cleanTrackId(query.id))?.analysis ?? null;
    return sendJson(response, 200, { success: true, analysis });
  }
  const body = await readJsonBody(request, response);
  if (!body) return;
  const id = cleanTrackId(textField(body, 'id'));
  if (body.analysis) saveTrackMetadata(id, { analysis: body.analysis });
  sendJson(response, 200, { success: true });
}
