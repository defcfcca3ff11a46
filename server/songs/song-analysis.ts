/** What the page has measured of a song's sound is kept here; the server never looks inside. */

import { textField } from '../answers';
import { cleanTrackId } from '../core';
import type { Asked, Reply } from '../handler';
import { saveTrackMetadata, trackMetadataIndex } from '../state-files';

export async function handleTrackAnalysis({
  query,
}: Asked<'GET /api/track-analysis'>): Reply<'GET /api/track-analysis'> {
  return { success: true, analysis: trackMetadataIndex.get(cleanTrackId(query.id))?.analysis ?? null };
}

export async function handleSaveTrackAnalysis(
  asked: Asked<'POST /api/track-analysis'>,
): Reply<'POST /api/track-analysis'> {
  const body = await asked.body();
  const id = cleanTrackId(textField(body, 'id'));
  if (body.analysis) saveTrackMetadata(id, { analysis: body.analysis });
  return { success: true };
}
