/* A network of one machine behind the calls of the NDI runtime. Only tests compile it. */
#include <stdbool.h>
#include <stdint.h>
#include <stdio.h>
#include <stdlib.h>
#include <string.h>
#include <unistd.h>

typedef struct { const char *name, *address; } Source;
typedef struct {
  int width, height, fourCC, rateN, rateD;
  float aspect;
  int format;
  int64_t timecode;
  uint8_t *data;
  int stride;
  const char *metadata;
  int64_t timestamp;
} Video;
typedef struct {
  int rate, channels, samples;
  int64_t timecode;
  int fourCC;
  uint8_t *data;
  int stride;
  const char *metadata;
  int64_t timestamp;
} Audio;
typedef struct { const char *name, *groups; bool clockVideo, clockAudio; } SenderSetup;
typedef struct { bool local; const char *groups, *addresses; } FinderSetup;
typedef struct { Source source; int colours, bandwidth; bool fields; const char *name; } ReceiverSetup;

static char sourceName[256], report[1024];
static int sending, receiving, open, handedOut;
static Video sent;

/* What the program did, for the test to read. */
const char *standIn_report(void) { return report; }
int standIn_leftOver(void) { return sending + receiving + open + handedOut; }

bool NDIlib_initialize(void) { return true; }

void *NDIlib_send_create(const SenderSetup *setup) {
  if (!strcmp(setup->name, "refused") || setup->groups || setup->clockVideo || setup->clockAudio) return NULL;
  snprintf(sourceName, sizeof sourceName, "DESK (%s)", setup->name);
  open++;
  return sourceName;
}
void NDIlib_send_send_video_v2(void *sender, const Video *video) {
  sending++;
  usleep(50000);
  free(sent.data);
  sent = *video;
  sent.data = malloc((size_t)video->stride * video->height);
  memcpy(sent.data, video->data, (size_t)video->stride * video->height);
  snprintf(report, sizeof report, "%s %dx%d %.4s %d/%d %.3f %d %d %d", (char *)sender, video->width, video->height,
           (const char *)&video->fourCC, video->rateN, video->rateD, video->aspect, video->format,
           video->timecode == INT64_MAX, video->metadata == NULL);
  sending--;
}
void NDIlib_send_send_audio_v3(void *sender, const Audio *audio) {
  const float *last = (const float *)(audio->data + (audio->channels - 1) * audio->stride) + audio->samples - 1;
  snprintf(report, sizeof report, "%s %d %d %d %.4s %d %.2f", (char *)sender, audio->rate, audio->channels,
           audio->samples, (const char *)&audio->fourCC, audio->timecode == INT64_MAX, *last);
}
/* Used while it is destroyed, the runtime ends the process: so does this. */
void NDIlib_send_destroy(void *sender) {
  if (sending) abort();
  open--;
  *(char *)sender = 0;
}

void *NDIlib_find_create_v2(const FinderSetup *setup) {
  if (!setup->local || setup->groups) return NULL;
  open++;
  return &open;
}
const Source *NDIlib_find_get_current_sources(void *finder, uint32_t *count) {
  static Source sources[2] = {{"OTHER (Camera)", "10.0.0.2:5961"}, {sourceName, NULL}};
  *count = finder && *sourceName ? 2 : 1;
  return sources;
}
void NDIlib_find_destroy(void *finder) { open -= finder != NULL; }

void *NDIlib_recv_create_v3(const ReceiverSetup *setup) {
  snprintf(report, sizeof report, "%s %s %s %d %d %d", setup->source.name, setup->source.address, setup->name,
           setup->colours, setup->bandwidth, setup->fields);
  open++;
  return report;
}
int NDIlib_recv_capture_v2(void *receiver, Video *video, void *audio, void *metadata, uint32_t timeoutMs) {
  receiving++;
  if (!receiver || audio || metadata) abort();
  bool isThere = sent.data != NULL;
  if (isThere) {
    *video = sent;
    sent.data = NULL;
    handedOut++;
  } else
    usleep(timeoutMs * 1000);
  receiving--;
  return isThere;
}
void NDIlib_recv_free_video_v2(void *receiver, const Video *video) {
  if (!receiver) abort();
  memset(video->data, 0, (size_t)video->stride * video->height);
  free(video->data);
  handedOut--;
}
void NDIlib_recv_destroy(void *receiver) {
  if (receiving || !receiver) abort();
  open--;
}
