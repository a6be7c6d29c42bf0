#pragma once

#include "core/instance.h"
#include "core/instance_registry.h"

namespace rowvane {

// Brings the evaluation row back to where it was. Expressions may call functions of the host, which may
// destroy the control.
class EvaluationRowKept {
 public:
    explicit EvaluationRowKept(const RVInstance& instance)
        : id_(instance.id), row_(instance.evaluation.row) {}
    ~EvaluationRowKept() {
        if (RVInstance* instance = findInstance(id_)) instance->evaluation.row = row_;
    }
    EvaluationRowKept(const EvaluationRowKept&) = delete;
    EvaluationRowKept& operator=(const EvaluationRowKept&) = delete;

 private:
    const std::uint32_t id_;
    const std::int32_t row_;
};

}  // namespace rowvane
